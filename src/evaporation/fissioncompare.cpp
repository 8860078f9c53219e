#include "evaporation/fissioncompare.h"

#include "evaporation/abrasionfission.h"
#include "evaporation/emexcitation.h"
#include "nucdata/proj.h"
#include "nucdata/targetmaterial.h"
#include "numerics/distribution/distribution.h"
#include "platform/novalue.h"

#include <algorithm>
#include <array>

FissionCompare::FissionCompare() { Store(); }

// Abrasion-fission begins with the nucleus of its region, whatever made that; in the other mechanisms it is the beam that
// makes the fissile nuclei in the target.
ModelInputs FissionCompare::GetPresentInputs(const FissileNucleus* nucleus)
{
    const int mechanism = Options().mechanism;
    ModelInputs inputs;
    inputs.Add(mechanism).AddFission().AddDecay();
    if (nucleus) inputs.AddFissileNucleus(*nucleus);
    if (!Mechanism::IsAbrasionFission(mechanism)) inputs.AddBeam().AddTarget(TargetMaterial()).AddSlowingDown();
    if (mechanism == Mechanism::FusionFission) inputs.AddFusion();
    return inputs;
}

bool FissionCompare::IsUpToDate(const FissileNucleus* nucleus, bool storeIfChanged)
{
    if (!recalculate) return true;
    if (stored == GetPresentInputs(nucleus)) return true;
    if (storeIfChanged) Store(nucleus);
    return false;
}

void FissionCompare::Store(const FissileNucleus* nucleus)
{
    stored = GetPresentInputs(nucleus);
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
    if (Mechanism::IsAbrasionFission(mechanism)) {
        if (!AbrasionFissionRegions().CheckBeamState(false)) return nullptr;    // they are those of another beam
        region = &AbrasionFissionRegions().nuclei[mechanism - Mechanism::AbrasionFissionLow];
    }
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
