#include "platform/mechanismset.h"

#include "platform/options.h"

using namespace Mechanism;

namespace {

int Bit(unsigned code) { return static_cast<int>(1u << code % 32); }

int& MechanismMaskBackup()
{
    static int mask = 1;
    return mask;
}

}    // namespace

void ResetMechanismMask() { Options().MechanismMask = Bit(Options().mechanism); }
void EnableMechanism(unsigned code) { Options().MechanismMask |= Bit(code); }
void DisableMechanism(unsigned code) { Options().MechanismMask &= ~Bit(code); }
bool IsMechanismEnabled(unsigned code) { return (Options().MechanismMask & Bit(code)) != 0; }

void EnsureMainMechanismEnabled()
{
    if (!IsMechanismEnabled(Options().mechanism)) ResetMechanismMask();
    EnableAbrasionFission(IsAbrasionFissionEnabled());    // a file may have brought other regions
}

bool IsAbrasionFissionEnabled()
{
    return IsMechanismEnabled(AbrasionFissionLow) || IsMechanismEnabled(AbrasionFissionMiddle) ||
           IsMechanismEnabled(AbrasionFissionHigh);
}

int CountEnabledMechanisms()
{
    int count = IsAbrasionFissionEnabled();
    for (int code : {Fragmentation, FusionResidue, FusionFission, CoulombFission, TwoBody, Isol})
        count += IsMechanismEnabled(code);
    return count;
}

std::vector<int> ListEnabledMechanisms()
{
    std::vector<int> codes;
    for (int code = Fragmentation; code <= Isol; ++code)
        if (IsMechanismEnabled(code)) codes.push_back(code);
    return codes;
}

void EnableAbrasionFission(bool enabled)
{
    for (int code = AbrasionFissionLow; code <= AbrasionFissionHigh; ++code) {
        const bool wanted = code == Options().mechanism || (Options().HML_show >> (code - AbrasionFissionLow) & 1);
        if (enabled && wanted) EnableMechanism(code);
        else DisableMechanism(code);
    }
}

void SaveMechanismMask() { MechanismMaskBackup() = Options().MechanismMask; }
void RestoreMechanismMask() { Options().MechanismMask = MechanismMaskBackup(); }

std::optional<int>& MechanismDialogOpen()
{
    static std::optional<int> mechanism;
    return mechanism;
}
