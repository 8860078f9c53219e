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

void EnableAbrasionFission(bool enabled)
{
    for (int region = 0; region < 3; ++region)
        if (enabled && (Options().HML_show >> region & 1)) EnableMechanism(AbrasionFissionLow + region);
        else DisableMechanism(AbrasionFissionLow + region);
}

void SaveMechanismMask() { MechanismMaskBackup() = Options().MechanismMask; }
void RestoreMechanismMask() { Options().MechanismMask = MechanismMaskBackup(); }

std::optional<int>& MechanismDialogOpen()
{
    static std::optional<int> mechanism;
    return mechanism;
}
