#pragma once

#include <array>
#include <vector>

class Celement;
class ReactionNew;

// The reaction cross section of two nuclei, split wave by wave into what becomes of them. Cross sections in mb, angular
// momenta in hbar. It follows the fusion options and holds for the energy of the reaction record:
//
//     reaction.SetEnergy(energy_MeVu);
//     const PartialWaves waves = ComputePartialWaves(reaction);
//     for (int L = 0; L <= waves.GetLastL(); ++L) Use(L, waves.byL[L][FusionPart::Compound]);

namespace FusionPart {
enum : int {
    Interaction,      // all but elastic scattering
    Capture,          // the next three
    Compound,
    QuasiFission,     // captured, but no compound nucleus forms
    FastFission,      // captured with more rotation than the fission barrier stands
    DeepInelastic,
    Direct,           // and quasi-elastic
    Elastic,
    Count
};
}
struct FusionPartName {
    const char* legend;       // "Quasi-Fission"
    const char* shortName;    // "QF"
};
extern const FusionPartName FusionPartNames[FusionPart::Count];

// Angular momentum at which the fission barrier of a compound nucleus is gone.
struct VanishingL {
    explicit VanishingL(const Celement& compound);
    int Get() const;    // by the model of the options; FisRot where Barfit has none

    int barfit, fisRot;
};

struct PartialWaves {
    using Parts = std::array<double, FusionPart::Count>;

    std::vector<Parts> byL;    // from L = 0 on
    Parts sum{};

    // What the rates make of the capture cross section, as shares of the nuclei that pass the barrier.
    std::vector<double> compoundByL;
    double compound = 0;       // the sum of these
    double fastFission = 0;    // rotate too fast for a fission barrier
    double parting = 0;        // are not held by the potential; the rest is quasi-fission
    double lEnd = 0;           // no wave beyond it matters
    int LBfis0 = 0;            // VanishingL::Get(), whether the options use it or not
    int lCompound = 0;         // where the formation of compound nuclei has fallen to a half

    int GetLastL() const { return static_cast<int>(byL.size()) - 1; }
    double GetFusing() const { return compound + fastFission + parting; }    // all but quasi-fission
    bool IsShown(int part) const;    // in plots and reports: what happens at all, without the sum "Capture"
};

PartialWaves ComputePartialWaves(const ReactionNew& reaction);
