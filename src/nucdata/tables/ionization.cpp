/*
 * Reads the ionisation energies and electron configurations of ions from a text file, once, and
 * answers queries by Z and charge. The constructor stores the energies line by line and then sums
 * them to binding energies, so it needs the whole file before the second step. Records lie in one
 * triangular list, Z entries for each Z, and refer by index to a shared list of configurations.
 */
#include "nucdata/tables/ionization.h"

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

#include <algorithm>

s_ionization& IonisationEnergies()
{
    static s_ionization energies;
    return energies;
}

s_ionization::s_ionization() : records(HighestZ * (HighestZ + 1) / 2)
{
    const std::optional<std::string> file = ReadTextFile(Paths().ionisationFile);
    if (!file) {
        // The records stay at energy 0 and text 0, so queries still work.
        status = -1;
        return;
    }
    for (LineReader lines(*file); lines.Next();) {
        if (!ReadLine(lines.line.c_str())) ++unreadableLines;
    }
    for (int Z = 1; Z <= HighestZ; ++Z) {
        double binding = 0;
        // Runs from the last electron inwards to the neutral atom, adding up: helium with 54.4 eV
        // at q = 1 and 24.6 eV at q = 0 gets 54.4 and 79.0 eV.
        for (int q = Z - 1; q >= 0; --q) {
            Record& record = records[Z * (Z - 1) / 2 + q];
            binding += record.energy_eV;
            record.binding_eV = binding;
        }
    }
}

// Z, electrons before the ionisation, energy, 1 and the configuration; 0 stands for the configuration of the line
// before.
bool s_ionization::ReadLine(const char* line)
{
    int Z = 0, electrons = 0, hasText = 0;
    double energy = 0;
    const char* next = ScanInt(Z, line);
    next = ScanInt(electrons, next);
    next = ScanDouble(energy, next);
    if (next == nullptr || SkipSeparators(next) == nullptr) return false;
    next = ScanInt(hasText, next);
    // Checked before anything is stored, so a line rejected here leaves no configuration behind
    // for the next one.
    if (Z < 1 || Z > HighestZ || electrons < 1 || electrons > Z) return false;

    if (hasText != 0) {
        if (next != nullptr && *next == ',') ++next;
        texts.push_back(next == nullptr ? "" : Trim(next));
    }
    // The charge is Z - electrons: neutral calcium, Z = 20 with 20 electrons, goes to 190 + 0.
    Record& record = records[Z * (Z - 1) / 2 + Z - electrons];
    record.energy_eV = static_cast<float>(energy);
    // The latest configuration. The list starts with a blank one, so the index is valid even
    // before the first is read.
    record.text = static_cast<int>(texts.size()) - 1;
    return true;
}

const s_ionization::Record& s_ionization::GetRecord(int Z, int q) const
{
    // Both numbers are brought into range, so Z = 112 with q = 111 gives the record of Z = 110
    // with q = 109.
    const int z = std::clamp(Z, 1, HighestZ);
    return records[z * (z - 1) / 2 + std::clamp(q, 0, z - 1)];
}

double s_ionization::GetStateIonisationEnergy(int Z, int q) const
{
    return q < Z ? GetRecord(Z, q).energy_eV : 0;
}

std::string s_ionization::GetShellText(int Z, int q) const
{
    return q < Z ? texts[GetRecord(Z, q).text] : " ";
}

int s_ionization::GetShellPicture(int Z, int q) const
{
    const std::string text = GetShellText(Z, q);
    const size_t point = text.rfind('.');
    // The digit behind the last point is the shell number: a text that ends in ".3d5" gives 3.
    // Without a point, or with another character there, the picture is 0.
    const char digit = point != std::string::npos && point + 1 < text.size() ? text[point + 1] : '0';
    return digit >= '0' && digit <= '7' ? digit - '0' : 0;
}
