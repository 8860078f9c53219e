// Makes the table of ionisation energies and the dictionary of materials:
//
//     materialfiles <data folder> <program folder>

#include "tools/table.h"

int main(int argc, char** argv)
{
    if (argc != 3) Fail("materialfiles <data folder> <program folder>");
    const std::string data = std::string(argv[1]) + "/", bin = std::string(argv[2]) + "/bin/";

    // Z, electrons before the ionisation, energy in eV, 1: a text follows, shells.
    std::string text;
    for (const Row& row : ReadTable(data + "ionization.tsv")) {
        const int Z = Int(row.at("Z"));
        AppendFormat(text, "%d,%d,%s,1,%s\n", Z, Z - Int(row.at("q")), row.at("E").c_str(), row.at("shells").c_str());
    }
    WriteFile(bin + "ionization.csv", text);

    // Each line with a star begins a group: nuclear physics materials, plastics, liquids, gases.
    text =
        "Densities in g/cm3, gases at 20 C and 1 atm. ICRU Reports 37 (1984) and 49 (1993); Particle Data Group (2020);\n"
        "CRC Handbook of Chemistry and Physics.\n";
    int group = -1;
    for (const Row& row : ReadTable(data + "compounds.tsv")) {
        for (; group < Int(row.at("group")); ++group) text += "*\n";
        text += row.at("name") + "," + row.at("formula") + "," + row.at("density") + "\n";
    }
    WriteFile(bin + "compound.dat", text);
}
