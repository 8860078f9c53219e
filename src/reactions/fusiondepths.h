#pragma once

#include <array>

// Fusion of the beam with the production target at its front, its middle and its back: the beam loses energy on the way,
// so the compound nucleus is formed over a range of excitation energies.

struct FusionDepth {
    double energy_MeVu = 0;             // of the beam
    double eCm_MeV = 0;
    double excitation_MeV = 0;          // of the compound nucleus; NoValue without a mass
    double capture_mb = 0;
    double fusion_mb = 0;               // capture times the probability to form a compound nucleus
    double residueEnergy_MeVu = 0;      // of the setting fragment behind target and stripper
    double residueCharge = 0;           // mean, behind them
    double breakup_mb = 0;              // these four by whoever lets the compound nucleus decay
    double firstChanceFission_mb = 0;   // before it has emitted anything
    double fission_mb = 0;              // at any time
    double decaySum_mb = 0;
    double formationProbability = 1;
};

// Every reader calculates it first.
std::array<FusionDepth, 3>& FusionDepthTable();
void CalcFusionAtTargetDepths();

// Average over the target: 0 fusion, 1 fission after it, 2 break-up cross section (mb); 10, 11, 12: the excitation
// energy (MeV) weighted with it. 0 where nothing reacts.
double GetTargetDepthAverage(int mode);
