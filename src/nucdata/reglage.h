#pragma once

#include "nucdata/element.h"

#include <vector>

// The setting fragment: the nucleus for which the spectrometer is tuned, with its charge in each charge-state
// section of the line. The sections follow the options: when their number changes, all charges are Z again.
class Creglage : public Celement {
public:
    Creglage() = default;
    Creglage(int Z, int N, int Q = -1) : Celement(Z, N, Q) {}
    Creglage(const Celement& nucleus) : Celement(nucleus) {}
    void Assign(const Creglage& other) { *this = other; }

    void SetBare(const Celement& nucleus);         // every charge Z
    void SetBareZN(int Z, int N, int Q = -1);
    void SetAllCharges(int charge);                // kept within 1 and Z
    int GetStripperCharge(int section) const;      // with the electrons that the options list for it, if it has so many
    void SetChargesFromStrippers();                // that in each section

    int GetNumChargeStates() const { CheckChargeCount(); return static_cast<int>(charges.size()); }
    int GetCharge(int section) const;              // Z beyond the last section
    void SetCharge(int section, int charge);
    bool CheckChargeCount() const;                 // true when the number of sections is still the same

    // The spectrometer is set on the primary beam itself.
    bool GetFlag() const { return IsBeam(); }
    void SetFlag(bool onBeam);

    bool IsSame(const Creglage& other) const;      // nucleus and all charges
    bool HasStripperCharges() const;               // each section has that one
    bool ChargesFollowStrippers() const;           // the same, or the plots show one charge state only

    // Further formats: 2 first and last charge "48Ca20+..18+", 3 all of them, 4 all after a blank; 12 to 14 for plots.
    std::string GetName(int format = 0, bool keepBlank = false, int suffix = -1) const override;
    void Parse(std::string_view text);             // "48Ca 20+ 19+ 18+"

private:
    mutable std::vector<int> charges;
};

Creglage& SettingFragment();    // of the program
Creglage& CurrentNucleus();     // the one that nucleus dialogs and model runs work on
