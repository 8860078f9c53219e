#include "evaporation/fissioncompare.h"

#include "evaporation/abrasionfission.h"
#include "evaporation/emexcitation.h"
#include "nucdata/proj.h"
#include "nucdata/tables/mass.h"
#include "nucdata/tables/nuclidedatabase.h"
#include "nucdata/targetmaterial.h"
#include "numerics/distribution/distribution.h"
#include "platform/novalue.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

bool IsWithin(double value, double reference, double low, double high)
{
    return value >= low * reference && value <= high * reference;
}

}

FissionCompare::FissionCompare() { Store(); }

FissionCompare::Snapshot FissionCompare::Collect(const FissileNucleus* nucleus, bool withEnergy)
{
    const OptionRecord& options = Options();
    Snapshot present;
    present.projectileA = Projectile().GetA();
    present.projectileZ = Projectile().GetZ();
    present.target = TargetMaterial();
    present.thickness_mgcm2 = present.target.GetEntry3();
    present.energy_MeVu = withEnergy ? Projectile().energy_MeVu : -1;
    present.mechanism = options.mechanism;
    present.energyLossMethod = options.energyLossMethod;
    if (nucleus) {
        present.nucleusCode = nucleus->GetCode();
        present.crossSection_mb = nucleus->crossSection_mb;
        present.excitation_MeV = nucleus->excitation_MeV;
        present.width_MeV = nucleus->width_MeV;
    }
    present.oddEven = options.OddEvenCorrections;
    present.postScission = options.PostScissionEvaporation;
    present.functionPoints = options.DeexcitFunctionPoints;
    present.txeMethod = options.FisTXEmethod;
    present.barrierMode = options.FissionBarrierMode;
    present.barrierFactor = options.FissionBarrierFactor;
    present.suppression = options.FisCS_Global;
    present.f = options.Fis_f;
    present.sigma_MeV = options.FisEXsigma;
    if (options.DeexcitFunctionPoints == 2) {
        present.manualExcitation_MeV = options.FisEXmanually;
        present.manualCrossSection_mb = options.FisCSmanually;
    }
    std::copy(std::begin(options.shellSet), std::end(options.shellSet), present.shells);
    present.evaporation = Settings().evaporation;
    present.breakup = options;
    present.fusion = options;
    present.masses = Masses().GetRevision();
    return present;
}

// Small changes of beam energy, target thickness and values set by hand are worth no new calculation.
bool FissionCompare::IsSame(const Snapshot& old, const Snapshot& now)
{
    // Not so in fusion: near the barrier a few percent of energy make orders of magnitude, and each isotope counts.
    if (now.mechanism == Mechanism::FusionFission &&
        (!HaveSameIsotopes(now.target, old.target) || now.thickness_mgcm2 != old.thickness_mgcm2 || now.fusion != old.fusion ||
         (old.energy_MeVu >= 0 && now.energy_MeVu != old.energy_MeVu)))
        return false;
    return old.projectileA == now.projectileA && old.projectileZ == now.projectileZ && old.target.IsSame(now.target) &&
           IsWithin(now.thickness_mgcm2, old.thickness_mgcm2, 0.84, 1.16) &&
           (old.energy_MeVu < 0 || now.energy_MeVu < 0 || IsWithin(now.energy_MeVu, old.energy_MeVu, 0.9, 1.1)) &&
           old.mechanism == now.mechanism && old.energyLossMethod == now.energyLossMethod &&
           (now.nucleusCode == 0 || (old.nucleusCode == now.nucleusCode && old.crossSection_mb == now.crossSection_mb &&
                                     old.excitation_MeV == now.excitation_MeV && old.width_MeV == now.width_MeV)) &&
           old.oddEven == now.oddEven && old.postScission == now.postScission &&
           old.functionPoints == now.functionPoints && old.txeMethod == now.txeMethod &&
           old.barrierMode == now.barrierMode && old.barrierFactor == now.barrierFactor &&
           old.suppression == now.suppression && old.f == now.f && old.sigma_MeV == now.sigma_MeV &&
           IsWithin(now.manualExcitation_MeV, old.manualExcitation_MeV, 0.95, 1.05) &&
           IsWithin(now.manualCrossSection_mb, old.manualCrossSection_mb, 0.95, 1.05) &&
           std::equal(std::begin(old.shells), std::end(old.shells), std::begin(now.shells)) &&
           old.evaporation == now.evaporation && old.breakup == now.breakup && old.masses == now.masses;
}

bool FissionCompare::IsUpToDate(const FissileNucleus* nucleus, bool storeIfChanged)
{
    if (!recalculate) return true;
    if (IsSame(stored, Collect(nucleus, true))) return true;
    if (storeIfChanged) Store(nucleus);
    return false;
}

void FissionCompare::Store(const FissileNucleus* nucleus, bool withEnergy)
{
    stored = Collect(nucleus, withEnergy);
    if (nucleus) SetParameters(*nucleus, nucleus->crossSection_mb, nucleus->excitation_MeV, nucleus->width_MeV);
    recalculate = true;
}

CachedFission& FissionYieldModels(int mechanism)
{
    static std::array<CachedFission, 5> models;
    return models[std::clamp(mechanism - Mechanism::FusionFission, 0, 4)];
}

FissionCS* GetKeptFissionYields()
{
    const int mechanism = Options().mechanism;
    if (mechanism < Mechanism::FusionFission || mechanism > Mechanism::AbrasionFissionHigh) return nullptr;
    const FissileNucleus* region = nullptr;
    if (Mechanism::IsAbrasionFission(mechanism))
        region = &AbrasionFissionRegions().nuclei[mechanism - Mechanism::AbrasionFissionLow];
    CachedFission& kept = FissionYieldModels(mechanism);
    return kept.yields && kept.settings.IsUpToDate(region) ? kept.yields.get() : nullptr;
}

bool BuildCoulombFissionCS(CachedFission& model, double excitation_MeV, double crossSection_mb, RunMonitor* monitor)
{
    model.yields.reset();
    if (Options().DeexcitFunctionPoints == 2) {
        if (excitation_MeV <= 0) excitation_MeV = Options().FisEXmanually;
        if (crossSection_mb <= 0) crossSection_mb = Options().FisCSmanually;
    }
    if (excitation_MeV <= 0 || crossSection_mb <= 0) {
        distribution function(0, 1, 32, "Excit", "MeV");
        if (!RunEMExcitationFission(function, GetMeanBeamEnergyInTarget(), 60, monitor)) return false;
        if (crossSection_mb <= 0) crossSection_mb = function.Integral();
        if (excitation_MeV <= 0) excitation_MeV = std::max(function.GetMean(), 0.0);
    }
    auto yields = std::make_unique<FissionCS>(Projectile(), Mechanism::CoulombFission);
    yields->SetExcitationEnergy(excitation_MeV);
    yields->SetCrossSection(crossSection_mb);
    if (!yields->ComputeZNYields(2, 200, monitor)) return false;
    model.yields = std::move(yields);
    model.settings.Store();
    return true;
}

bool BuildAbrasionFissionCS(CachedFission& model, int region, RunMonitor* monitor)
{
    model.yields.reset();
    const AF_FissileNucleus& nucleus = AbrasionFissionRegions().nuclei[std::clamp(region, 0, 2)];
    auto yields = std::make_unique<FissionCS>(nucleus, Mechanism::AbrasionFissionLow + region);
    yields->SetExcitationEnergy(nucleus.excitation_MeV);
    yields->SetSpread(nucleus.width_MeV);
    yields->SetCrossSection(std::max(nucleus.crossSection_mb, 0.0));
    if (!yields->ComputeZNYields(2, 200, monitor)) return false;
    model.yields = std::move(yields);
    model.settings.Store(&nucleus);
    return true;
}

double FissionCrossSectionCoulomb(int A, int Z, bool initial, RunMonitor* monitor)
{
    CachedFission& model = FissionYieldModels(Mechanism::CoulombFission);
    if ((!model.yields || !model.settings.IsUpToDate()) && !BuildCoulombFissionCS(model, 0, 0, monitor)) return NoValue;
    return initial ? model.yields->GetExcitedYield(Z, A - Z) : model.yields->GetYield(Z, A - Z);
}

double FissionCrossSectionAbrasion(int A, int Z, int region, bool initial, RunMonitor* monitor)
{
    CachedFission& model = FissionYieldModels(Mechanism::AbrasionFissionLow + region);
    AF_FissileRegion& regions = AbrasionFissionRegions();
    regions.CheckBeamState(true);
    if ((!model.yields || !model.settings.IsUpToDate(&regions.nuclei[std::clamp(region, 0, 2)])) &&
        !BuildAbrasionFissionCS(model, region, monitor))
        return NoValue;
    return initial ? model.yields->GetExcitedYield(Z, A - Z) : model.yields->GetYield(Z, A - Z);
}
