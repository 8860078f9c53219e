#pragma once

#include <string>
#include <vector>

// Ionisation energies (eV) of all charge states, Z = 1 to 110.
class s_ionization {
public:
    static constexpr int HighestZ = 110;

    s_ionization();    // reads the file that the paths name

    int GetStatus() const { return status; }                     // -1: the file is missing and all energies are 0
    int GetUnreadableLines() const { return unreadableLines; }

    // Binding energy of the electrons that an ion of charge q still holds; 0 for a bare one.
    double GetElectronBinding(int Z, int q) const
    {
        return Z >= 1 && q >= 0 && q < Z ? GetRecord(Z, q).binding_eV : 0;
    }
    double GetStateIonisationEnergy(int Z, int q) const;         // from charge q to q + 1
    std::string GetShellText(int Z, int q) const;                // ground configuration; " " for a bare ion
    int GetShellPicture(int Z, int q) const;                     // number of the picture of its shells, 0 to 7

    struct Record {
        float energy_eV = 0;
        int text = 0;                // in the list of texts
        double binding_eV = 0;
    };
    const Record& GetRecord(int Z, int q) const;                 // heavier elements: that of Z = 110

private:
    bool ReadLine(const char* line);

    std::vector<Record> records;     // Z (Z - 1) / 2 + q
    std::vector<std::string> texts{" "};
    int status = 0;
    int unreadableLines = 0;
};

s_ionization& IonisationEnergies();    // of the program, read at first use
