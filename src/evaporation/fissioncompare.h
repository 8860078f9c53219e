#pragma once

#include "evaporation/fissilenucleus.h"
#include "evaporation/fissioncs.h"
#include "nucdata/compound.h"

#include <memory>

// The settings with which fission yields were calculated: tells whether they still hold.
class FissionCompare : public AF_FissileNucleus {
public:
    FissionCompare();

    // True when nothing that matters has changed since Store. The nucleus counts only where the region has one of its
    // own. With storeIfChanged the present settings are stored at once.
    bool IsUpToDate(const FissileNucleus* nucleus = nullptr, bool storeIfChanged = false);
    void Store(const FissileNucleus* nucleus = nullptr, bool withEnergy = true);
    void SetRecalcFlag(bool on) { recalculate = on; }    // off: the yields hold whatever happens

private:
    struct Snapshot {
        int projectileA = 0, projectileZ = 0;
        Compound target;
        double thickness_mgcm2 = 0, energy_MeVu = -1;
        int mechanism = 0, energyLossMethod = 0, nucleusCode = 0;
        double crossSection_mb = 0, excitation_MeV = 0, width_MeV = 0;    // of the nucleus
        int oddEven = 0, postScission = 0, functionPoints = 0, txeMethod = 0, barrierMode = 0;
        double suppression = 0, f = 0, sigma_MeV = 0, barrierFactor = 0;
        double manualExcitation_MeV = 0, manualCrossSection_mb = 0;
        FissionShell shells[2] = {};
        EvaporationSettings evaporation;
        BreakupOptions breakup;
        FusionOptions fusion;
        unsigned masses = 0;
    };
    static Snapshot Collect(const FissileNucleus* nucleus, bool withEnergy);
    static bool IsSame(const Snapshot& old, const Snapshot& present);

    Snapshot stored;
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
