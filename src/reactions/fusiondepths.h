#pragma once

#include "nucdata/compound.h"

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

// What the table is made from: at first the experiment as it is now.
struct FusionSetup {
    FusionSetup();

    Celement projectile, residue;
    double energy_MeVu;
    Compound target, stripper;
    double thickness_mgcm2;    // of the target, along the beam
    double velocityRatio;      // of the residue where it is made, to the beam there
};
// Leaves the figures of the decay as they are.
void CalcFusionAtTargetDepths(const FusionSetup& setup, std::array<FusionDepth, 3>& table);

// Of the experiment. Every reader calculates it first.
std::array<FusionDepth, 3>& FusionDepthTable();
void CalcFusionAtTargetDepths();
