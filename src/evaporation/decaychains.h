#pragma once

#include "evaporation/excitednucleus.h"
#include "numerics/distribution/distribution2.h"

#include <array>
#include <vector>

class Celement;
struct EvaporationSettings;
struct RunMonitor;

// Mean numbers of nucleons and neutrons that these nuclei emit until they are cold or fission, and the chance of that.
struct MeanEmission {
    double nucleons = 0, neutrons = 0, fission = 0;
};
std::vector<MeanEmission> GetMeanEmission(const std::vector<ExcitedNucleus>& nuclei, const EvaporationSettings& settings,
                                          double angularMomentum = 0);

// Prefragments that fission, at once or after they have emitted something: those with an excitation energy below, between
// and above the two boundaries of the abrasion-fission options.
struct FissionRegion {
    double crossSection_mb = 0;
    double meanExcitation_MeV = 0, width_MeV = 0;    // when the collision is over
    double meanZ = 0, meanN = 0;
    distribution2 function{0, 1, 2, "Excit", "MeV"};    // by excitation energy, mb/MeV
};
// The projectile on the target of the experiment, down to the element lastZ. False when stopped.
bool CalcPrefragmentFission(const Celement& projectile, int lastZ, const EvaporationSettings& settings,
                            std::array<FissionRegion, 3>& regions, RunMonitor* monitor = nullptr);
