// Makes the isomer database and the list of isomers from the table of isomers:
//
//     isomerfiles <data folder> <program folder>

#include "platform/dbase.h"
#include "tools/table.h"

#include <algorithm>

// Goes through the table once and collects two results: a database record for each gamma line, and
// for each nucleus the number of its isomers with the marks of their half-lives. Both are written
// at the end.
int main(int argc, char** argv)
{
    if (argc != 3) Fail("isomerfiles <data folder> <program folder>");
    const std::string bin = std::string(argv[2]) + "/bin/";

    // The order of these 21 fields is also that of the strings in each record below. A field added
    // here needs its string at the same position there.
    std::vector<DBF::Field> fields = {{"KEY", 'N', 9}, {"A", 'N', 3}, {"Z", 'N', 3}};
    for (const char* name : {"E_GAMMA", "D_E_GAMMA", "RATIO", "D_RATIO", "HALFLIFE", "D_HALFLIFE", "E_LEVEL", "D_E_LEVEL"}) {
        fields.push_back({name, 'C', 16});
    }
    fields.push_back({"JPI", 'C', 30});
    for (const char* name : {"I_GAMMA", "D_I_GAMMA", "M_GAMMA", "M_RATIO", "D_M_RATIO", "CONVERSION", "D_CONVERS"}) {
        fields.push_back({name, 'C', 16});
    }
    fields.push_back({"SOURCE", 'C', 30});
    fields.push_back({"USER", 'C', 30});

    struct Summary {
        std::string symbol;
        int isomers = 0, flags = 0;
    };
    std::map<std::pair<int, int>, Summary> nuclei;
    std::vector<std::pair<int, std::vector<std::string>>> records;
    for (const Row& row : ReadTable(std::string(argv[1]) + "/isomers.tsv")) {
        const int Z = Int(row.at("Z")), N = Int(row.at("N")), A = Z + N;
        // A half-life that is no number counts as 0 and so gets the mark 1.
        const double halfLife_us = ReadNumber(row.at("T")).value_or(0);
        Summary& nucleus = nuclei[{Z, N}];
        nucleus.symbol = row.at("sym");
        nucleus.isomers += 1;
        // The marks are bits: isomers of 0.5 us and 500 us give 1 | 4 = 5, and a second one of 0.5
        // us changes nothing.
        nucleus.flags |= halfLife_us < 1 ? 1 : halfLife_us < 100 ? 2 : 4;
        // An isomer without gamma lines is counted in the list but gets no record.
        if (row.at("gammas").empty()) continue;
        for (const std::string& gamma : Split(row.at("gammas"), ';')) {
            const std::vector<std::string> line = Split(gamma, ':');    // energy, intensity, conversion coefficient
            // For A = 180, Z = 72 and an energy of 1142 the key is 180721142. The energy has four
            // digits; from 10000 on it would run into Z.
            const int key = A * 1000000 + Z * 10000 + Int(line.at(0));
            const std::string conversion = line.at(2) == "0" ? "" : line.at(2);
            records.push_back({key,
                               {std::to_string(key), std::to_string(A), std::to_string(Z), line.at(0), "", "", "",
                                row.at("T"), row.at("dT"), row.at("E"), row.at("dE"), row.at("jpi"), line.at(1), "", "", "",
                                "", conversion, "", "NUBASE2012, RIPL-4", ""}});
        }
    }
    // Records with equal keys stay in the order of the table.
    std::stable_sort(records.begin(), records.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
    std::vector<std::vector<std::string>> rows;
    for (auto& record : records) rows.push_back(std::move(record.second));
    if (!d_create(bin + "isomer.dbf", fields, rows)) Fail("cannot write isomer.dbf");

    std::string text =
        "! Nuclei with isomers of 50 ns to 10 ms: number of isomers, sum of the marks of their half-lives:\n"
        "! 1 below 1 us, 2 below 100 us, 4 longer. G. Audi et al., Chin. Phys. C 36 (2012) 1157 (NUBASE2012)\n";
    for (const auto& [key, nucleus] : nuclei) {
        // Symbols of one letter are filled up to two characters.
        const char* const blank = nucleus.symbol.size() == 1 ? " " : "";
        AppendFormat(text, "%d%s%s,%d,%d\n", key.first + key.second, nucleus.symbol.c_str(), blank, nucleus.isomers, nucleus.flags);
    }
    WriteFile(bin + "isomers.txt", text);
}
