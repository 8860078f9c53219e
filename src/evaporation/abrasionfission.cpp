#include "evaporation/abrasionfission.h"

#include "evaporation/decaychains.h"
#include "evaporation/emexcitation.h"
#include "evaporation/scelement.h"
#include "nucdata/compound.h"
#include "nucdata/proj.h"
#include "nucdata/targetmaterial.h"
#include "platform/options.h"
#include "platform/user.h"

#include <algorithm>
#include <cmath>

void BeamState::SetFromBeam()
{
    beam = Projectile();
    energy_MeVu = Projectile().energy_MeVu;
    targetZ = TargetMaterial().GetMainZ();
}

bool BeamState::MatchesBeam() const
{
    const double energy = Projectile().energy_MeVu;
    return beam.IsSameNucleus(Projectile()) && targetZ == TargetMaterial().GetMainZ() &&
           energy_MeVu >= 0.9 * energy && energy_MeVu <= 1.1 * energy;
}

void AF_FissileRegion::SetDefaults()
{
    beam.SetFromBeam();
    for (int i = 0; i < 3; i++) nuclei[i] = AF_FissileNucleus(i, beam.beam);
    DeleteHints();
}

void AF_FissileRegion::DeleteHints()
{
    hints = {};
    functions = {};
}

bool AF_FissileRegion::CheckBeamState(bool reset)
{
    if (beam.MatchesBeam()) return true;
    if (reset) {
        SaveAsPrevious();
        SetDefaults();
    }
    return false;
}

void AF_FissileRegion::SaveAsPrevious(const OptionRecord* options)
{
    if (!previous) previous = Previous{};
    previous->beam = beam;
    previous->nuclei = nuclei;
    if (!options) return;
    previous->regionBits = options->HML_show;
    previous->mainRegion = std::clamp(options->mechanism - Mechanism::AbrasionFissionLow, 0, 2);
}

void AF_FissileRegion::RestorePrevious(OptionRecord& options)
{
    if (!previous) return;
    DeleteHints();
    options.HML_show = previous->regionBits;
    options.mechanism = Mechanism::AbrasionFissionLow + previous->mainRegion;
    beam = previous->beam;
    nuclei = previous->nuclei;
    ClearDefaultMarks();
}

void AF_FissileRegion::ClearDefaultMarks()
{
    for (AF_FissileNucleus& nucleus : nuclei) nucleus.isDefault = false;
}

bool AF_FissileRegion::AnyNucleusFlagged() const
{
    return std::any_of(nuclei.begin(), nuclei.end(), [](const AF_FissileNucleus& nucleus) { return nucleus.isDefault; });
}

void AF_FissileRegion::TakeResultsFrom(int region)
{
    if (region == Middle || region == High) {
        if (hints[region]) nuclei[region] = *hints[region];
        return;
    }
    // Both leave the projectile barely excited, so their fragments look alike.
    const std::optional<AF_FissileNucleus>& low = hints[Low];
    const std::optional<AF_FissileNucleus>& field = hints[Electromagnetic];
    if (!low || !field) return;
    const double sum = low->crossSection_mb + field->crossSection_mb;
    const AF_FissileNucleus& main = low->crossSection_mb >= field->crossSection_mb ? *low : *field;
    const double energies = low->excitation_MeV * low->crossSection_mb + field->excitation_MeV * field->crossSection_mb;
    const double excitation = sum > 0 ? energies / sum : main.excitation_MeV;
    nuclei[Low].SetParameters(main, sum, excitation, main.width_MeV);
}

AF_FissileRegion& AbrasionFissionRegions()
{
    static AF_FissileRegion regions = [] {
        AF_FissileRegion initial;
        initial.SetDefaults();
        return initial;
    }();
    return regions;
}

EvaporationSettings GetAbrasionFissionEvaporation()
{
    EvaporationSettings settings = Settings().evaporation;
    const int channels[DecayChannel::Count] = {1, 0, 1, 0, 1, 0, 0, 0, 1, 1, 0};
    std::copy(std::begin(channels), std::end(channels), settings.channel);
    settings.stateDensityMode = 2;
    settings.modeManual = 0;
    settings.tunnelling = 1;
    settings.daughterExcitation = 0;
    settings.takeAccountUnstable = 1;
    settings.NPevaporation = 16;
    return settings;
}

bool RunAbrasionFission(AF_FissileRegion& regions, RunMonitor* monitor)
{
    regions.CheckBeamState(true);
    regions.DeleteHints();
    const Cproj& projectile = Projectile();

    if (monitor) monitor->Report(0, "1st step: EM fission");
    distribution field(0, 1, 32, "Excit", "MeV");
    if (!RunEMExcitationFission(field, projectile.energy_MeVu, 85, monitor)) return false;

    const EvaporationSettings settings = GetAbrasionFissionEvaporation();
    const int lastZ = std::max(static_cast<int>(Options().Zb_coef * projectile.GetZ()), 1);
    std::array<FissionRegion, 3> results;
    if (!CalcPrefragmentFission(projectile, lastZ, settings, results, monitor)) return false;

    for (int i = 0; i < 3; i++) {
        const FissionRegion& region = results[i];
        AF_FissileNucleus& hint = regions.hints[i].emplace(i, projectile);
        if (region.crossSection_mb > 0)
            hint.SetParameters(Celement(static_cast<int>(std::lround(region.meanZ)), static_cast<int>(std::lround(region.meanN))),
                               region.crossSection_mb, region.meanExcitation_MeV, region.width_MeV);
        else hint.crossSection_mb = 0;
        regions.functions[i] = region.function;
    }
    AF_FissileNucleus& hint = regions.hints[AF_FissileRegion::Electromagnetic].emplace(3, projectile);
    hint.SetParameters(projectile, field.Integral(), std::max(field.GetMean(), 0.0), field.GetSigma());
    regions.functions[AF_FissileRegion::Electromagnetic] = distribution2(field);
    return true;
}
