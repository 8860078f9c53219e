// Writes the files "charge_data/x<Z>.data", from which the equilibrium thickness of charge states is estimated: the shells
// of each element out of which fast ions capture electrons.

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <string>

#include "nucdata/element.h"
#include "nucdata/matter/chargeexchange.h"

int main(int, char** argv)
{
    const std::filesystem::path directory = std::filesystem::path(argv[1]) / "charge_data";
    std::filesystem::create_directories(directory);
    for (int Z = 1; Z <= 100; ++Z) {
        const TargetShells shells = GetTargetShells(Z);
        std::ofstream file(directory / ("x" + std::to_string(Z) + ".data"));
        file << shells.count << "\n";
        for (int i = 1; i <= shells.count; ++i) {
            // the charge that the electron sees, twice; from the shell; into the shells K to M of the ion
            char charge[20];
            std::snprintf(charge, sizeof charge, "%.2f", shells.charge[i - 1]);
            file << ElementSymbol(Z) << " n=" << i << "\n" << charge << "\n" << charge << "\n";
            file << i << "\n" << i << "\n1\n3\n";
        }
        if (!file.flush()) {
            std::fprintf(stderr, "cannot write the charge data of Z = %d in %s\n", Z, directory.c_str());
            return 1;
        }
    }
}
