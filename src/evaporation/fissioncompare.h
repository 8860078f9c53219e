#pragma once

#include "evaporation/fissilenucleus.h"
#include "evaporation/fissioncs.h"
#include "evaporation/modelinputs.h"

#include <memory>

// The settings with which fission yields were calculated: tells whether they still hold.
class FissionCompare : public AF_FissileNucleus {
public:
    FissionCompare();

    // True when nothing that matters has changed since Store. The nucleus counts only where the region has one of its
    // own. With storeIfChanged the present settings are stored at once.
    bool IsUpToDate(const FissileNucleus* nucleus = nullptr, bool storeIfChanged = false);
    void Store(const FissileNucleus* nucleus = nullptr);
    void SetRecalcFlag(bool on) { recalculate = on; }    // off: the yields hold whatever happens

private:
    static ModelInputs GetPresentInputs(const FissileNucleus* nucleus);

    ModelInputs stored;
    bool recalculate = true;
};

// Yields that the program keeps, one for each fission mechanism: 2 fusion-fission, 3 Coulomb fission, 4 to 6
// abrasion-fission of low, middle and high excitation.
struct CachedFission {
    std::unique_ptr<FissionCS> yields;
    FissionCompare settings;
};
CachedFission& FissionYieldModels(int mechanism);
FissionCS* GetKeptFissionYields();    // those of the present mechanism; null unless they are up to date

// Makes the yields of Coulomb fission, and of an abrasion-fission region (0 to 2), of the beam on the target. An
// excitation energy and cross section above 0 replace the calculated ones. False when stopped; then there are no yields.
bool BuildCoulombFissionCS(CachedFission& model, double excitation_MeV = 0, double crossSection_mb = 0,
                           RunMonitor* monitor = nullptr);
bool BuildAbrasionFissionCS(CachedFission& model, int region, RunMonitor* monitor = nullptr);

// Cross section (mb) of a fission fragment on the target of the experiment, from these yields; they are made or
// refreshed when necessary. Initial: before the fragments evaporate. NoValue when stopped.
double FissionCrossSectionCoulomb(int A, int Z, bool initial = false, RunMonitor* monitor = nullptr);
double FissionCrossSectionAbrasion(int A, int Z, int region, bool initial = false, RunMonitor* monitor = nullptr);
