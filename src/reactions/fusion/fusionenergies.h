#pragma once

#include "nucdata/collision/fusioncompound.h"
#include "reactions/fusiondepths.h"

#include <array>
#include <string>

// Six ways to state the energy of one fusion reaction: the beam on the main element of a very thin target.

namespace FusionEnergy {
enum : int {
    BeamPerNucleon,       // MeV/u
    Beam, CentreOfMass, Excitation, Recoil,    // MeV
    ResiduePerNucleon,    // MeV/u, of the setting fragment behind target and stripper
    Count
};
}

struct FusionEnergies {
    std::array<double, FusionEnergy::Count> values;    // the excitation is NoValue without a mass
    double crossSection_mb, residueCharge, fusionRadius_fm;
};

// Holds copies of beam, target, stripper and setting fragment as they are now, and changes none of them.
class ThinTargetFusion {
public:
    ThinTargetFusion();

    // MeV/u; 0 when no beam up to the end of the range tables gives this value.
    double GetBeamEnergy(int quantity, double value) const;
    FusionEnergies Calculate(double beam_MeVu) const;

    const C_fusion_compound& GetCompound() const { return compound; }
    std::string GetLine(double beam_MeVu) const;    // "48Ca(4.6 MeV/u) + Pb -> 256No *  -> 254No"

private:
    FusionSetup setup;
    C_fusion_compound compound;
};

// A warning in two lines when the charge-state model of the options is not made for ions of this energy; otherwise "".
std::string GetChargeModelWarning(double energy_MeVu);
