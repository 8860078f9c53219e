// Makes the files from which the equilibrium thickness of charge states is estimated: the shells of each element out of
// which fast ions capture electrons.
//
//     chargefiles <program folder>

#include "nucdata/element.h"
#include "nucdata/matter/chargeexchange.h"
#include "tools/table.h"

#include <filesystem>

int main(int argc, char** argv)
{
    if (argc != 2) Fail("chargefiles <program folder>");
    const std::string folder = std::string(argv[1]) + "/charge_data/";
    std::filesystem::create_directories(folder);
    for (int Z = 1; Z <= 100; ++Z) {
        const TargetShells shells = GetTargetShells(Z);
        std::string text = std::to_string(shells.count) + "\n";
        for (int i = 1; i <= shells.count; ++i) {
            // the charge that the electron sees, twice; from the shell; into the shells K to M of the ion
            const double charge = shells.charge[i - 1];
            text += std::string(ElementSymbol(Z));
            AppendFormat(text, " n=%d\n%.2f\n%.2f\n%d\n%d\n1\n3\n", i, charge, charge, i, i);
        }
        WriteFile(folder + "x" + std::to_string(Z) + ".data", text);
    }
}
