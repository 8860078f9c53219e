#include "montecarlo/catcher/isolplot.h"

#include "beamline/blocks/block_compound.h"
#include "nucdata/collision/fusioncompound.h"
#include "nucdata/collision/losscrosssection.h"
#include "nucdata/matter/range.h"
#include "nucdata/matter/stopping.h"
#include "platform/options.h"
#include "reactions/epax.h"
#include "reactions/fragmentvelocity.h"
#include "reactions/fragmentwidth.h"
#include "reactions/modelcrosssections.h"
#include "transport/temporarily.h"

constexpr double LowestReactionEnergy_MeVu = 0.1;

static BEAM WithGaussianShapes(BEAM widths)
{
    widths.ResetCardWords();
    return widths;
}

MonteCarloIsolPlot::MonteCarloIsolPlot(const o_isol_catcher& given)
    : setup(given), entryEnergy_MeVu(given.projectile.energy_MeVu),
      beam(given.projectile, WithGaussianShapes(given.emittance), BEAM())
{
    const Celement& product = setup.place == o_isol_catcher::ProjectileStop ? setup.projectile : setup.fragment;
    targetOfBeam = MakeSlab(setup.projectile, setup.target);
    targetOfProduct = MakeSlab(product, setup.target);
    catcher = MakeSlab(product, setup.catcher);
    catcherFront_mm = setup.sourceToTarget_mm + targetOfBeam->length_mm + setup.targetToCatcher_mm;
    for (int i = 0; i < o_isol_catcher::MaterialCount; ++i) {
        if (!setup.useMaterial[i]) continue;
        const Compound& material = setup.materials[i];
        const bool isBefore = i < o_isol_catcher::MaterialsBeforeTarget;
        std::vector<Slab>& slabs = isBefore ? before : behind;
        slabs.push_back(MakeSlab(isBefore ? setup.projectile : product, material));
        catcherFront_mm += slabs.back().length_mm;
        if (isBefore) entryEnergy_MeVu = GetEnergyAfterMaterial(setup.projectile, entryEnergy_MeVu, material);
    }
    if (setup.place != o_isol_catcher::ProjectileStop && entryEnergy_MeVu > LowestReactionEnergy_MeVu) {
        PrepareReaction();
        BuildRateSpectrum();
    }
    FindLimits();
}

MonteCarloIsolPlot::Slab MonteCarloIsolPlot::MakeSlab(const Celement& ion, const Compound& material) const
{
    MatterEffects effects = MatterEffects::FromOptions();
    effects.reactions = true;
    return {RayLayer(ion, material, effects, 2 * setup.projectile.energy_MeVu + 10), material.GetEntry3(),
            material.GetThicknessInUnit(ThicknessUnit::Mm)};
}

// The part of the target in which the beam is fast enough to be counted. A cross section of fusion is a mean over the
// thickness, which must not take in what lies behind the range.
static Compound GetActiveTarget(const Cproj& beam, Compound target)
{
    const double active_mgcm2 =
        GetRange(beam, beam.energy_MeVu, target) - GetRange(beam, LowestReactionEnergy_MeVu, target);
    if (active_mgcm2 < target.GetEntry3()) target.SetThickness(active_mgcm2, ThicknessUnit::MgCm2Path);
    return target;
}

// The models read the experiment; for this moment it is that of the catcher.
void MonteCarloIsolPlot::PrepareReaction()
{
    OptionRecord options = Options();
    options.mechanism =
        setup.reaction == o_isol_catcher::Fragmentation ? Mechanism::Fragmentation : Mechanism::FusionResidue;
    Cproj projectile = setup.projectile;
    projectile.energy_MeVu = entryEnergy_MeVu;
    const Temporarily<OptionRecord> ownOptions(Options(), options);
    const Temporarily<Cproj> ownProjectile(Projectile(), projectile);
    const Temporarily<Compound> ownTarget(Blocks().Target().material, GetActiveTarget(projectile, setup.target));
    const Temporarily<C_fusion_compound> ownCompound(FusionCompound(), C_fusion_compound(projectile, setup.target));

    if (setup.crossSectionSource == o_isol_catcher::Models || !setup.excitationFunction) {
        // Nobody is asked how far a cascade shall go: the answer might be a value for the list of the experiment.
        const Temporarily<AblationRange> range(AblationRangeSettings(),
                                               {.lastZ = setup.fragment.GetZ(), .unattended = true, .question = {}});
        crossSection_mb = std::max(CrossSections().CrossSectionOfNucleus(setup.fragment), 0.0);
        modelWasStopped = AblationRangeSettings().escapeRequested;
    }

    OptionRecord& o = Options();
    o.velocityMethod = MorrisseyVelocity;
    o.widthMethod = MorrisseyWidth;
    o.Asymmetry = 0;
    o.reaction_ang = o.reaction_mom = 0;
    const double leaving = GetEnergyAfterMaterial(projectile, entryEnergy_MeVu, setup.target);
    reaction.emplace(setup.fragment,
                     BeamEnergies{0.9 * leaving, (leaving + entryEnergy_MeVu) / 2, 1.1 * entryEnergy_MeVu});
}

void MonteCarloIsolPlot::BuildRateSpectrum()
{
    constexpr double MassUnit_mg = 1.660538921e-21, Millibarn_cm2 = 1e-27;
    const Cproj& projectile = setup.projectile;
    const bool fromFile = setup.crossSectionSource == o_isol_catcher::ExcitationFile && setup.excitationFunction;
    // The cross section of a file is per molecule, that of the models per atom.
    const double unit_mg = (fromFile ? setup.target.GetMolarMass() : setup.target.GetMeanAtomicMass()) * MassUnit_mg;
    const double perMgcm2 = projectile.GetIntensity(IntensityUnit::pps) * Millibarn_cm2 / unit_mg;

    const int intervals = fromFile ? 4096 : 128;    // a file may hold a threshold or a resonance
    distribution rates(LowestReactionEnergy_MeVu, 1.5 * entryEnergy_MeVu, intervals, "difET", "1/s/MeV");
    distribution surviving = rates;
    Compound slice = setup.target;
    double rangeBefore = GetRange(projectile, rates.GetMax(), slice);
    for (int n = rates.GetLastIndex(); n >= 0; --n) {
        const double E = rates.GetBinX(n), stopping = GetStoppingPower(projectile, slice, E);
        const double range = GetRange(projectile, E, slice);
        slice.SetThickness(std::exchange(rangeBefore, range) - range, ThicknessUnit::MgCm2Path);
        if (!(stopping > 0)) continue;
        if (fromFile) crossSection_mb = setup.excitationFunction->Interpolate(E);
        rates.SetValueAt(n, perMgcm2 * crossSection_mb * projectile.GetNuclearMass() / stopping);
        const double survival =
            std::exp(-slice.GetAtomsPerMillibarn() * FusionCrossSectionOnMaterial(projectile, slice, E));
        surviving.SetValueAt(n, rates.GetValueAt(n) * survival);
    }
    rateSpectrum = SampledDensity(rates);
    reactionEnergies = SampledDensity(surviving);
}

void MonteCarloIsolPlot::FindLimits()
{
    const double radius = std::max({setup.catcherRadius1_mm, setup.catcherRadius2_mm, setup.targetRadius_mm});
    const double end = catcherFront_mm + catcher->length_mm;
    const bool across = setup.view == o_isol_catcher::XAndY;
    xLow = across ? -radius - 1 : -0.01;
    xHigh = across ? radius + 1 : end + 2;
    yLow = setup.view <= o_isol_catcher::ZAndDistance ? -0.01 : -radius - 1;
    yHigh = (setup.view == o_isol_catcher::ZAndDistance ? std::hypot(end, radius) : radius) + 1;
}

// ---- a ray

void MonteCarloIsolPlot::Drift(double length_mm)
{
    const Slopes slopes = ray.GetSlopes();
    ray.x_mm += slopes.x * length_mm;
    ray.y_mm += slopes.y * length_mm;
    z_mm += length_mm;
}

bool MonteCarloIsolPlot::PassLayer(const Slab& slab, double thickness_mgcm2)
{
    if (!(thickness_mgcm2 > 0)) return true;
    const RayLayer::Passage passage = slab.layer.Cross(ray, thickness_mgcm2, random);
    z_mm += passage.depth_mm;
    if (passage.fate == RayLayer::Fate::Leaves) return true;
    ++(passage.fate == RayLayer::Fate::Reacts ? reactionLosses : stopped);
    return false;
}

bool MonteCarloIsolPlot::PassLayers(const std::vector<Slab>& slabs)
{
    return std::all_of(slabs.begin(), slabs.end(),
                       [&](const Slab& slab) { return PassLayer(slab, slab.thickness_mgcm2); });
}

bool MonteCarloIsolPlot::IsOutside(double radius_mm)
{
    const bool outside = ray.x_mm * ray.x_mm + ray.y_mm * ray.y_mm > radius_mm * radius_mm;
    geometricLosses += outside;
    return outside;
}

// Also finds the weight of the ray: the reactions per second of a beam with its energy. 0: there are none.
double MonteCarloIsolPlot::SampleReactionEnergy()
{
    const double E = ray.energy_MeVu;
    const double leaving = targetOfBeam->layer.GetRanges().GetEnergyAfterLayer(E, targetOfBeam->thickness_mgcm2);
    weight_pps = rateSpectrum.Integral(E) - rateSpectrum.Integral(leaving);
    if (!(weight_pps > 0)) return 0;
    const double share = std::lerp(reactionEnergies.Integral(leaving), reactionEnergies.Integral(E), random.Uniform());
    return std::clamp(reactionEnergies.FindPlace(share), leaving, E);
}

int MonteCarloIsolPlot::EnterCatcher()
{
    const RayLayer::Passage passage = catcher->layer.Cross(ray, std::max(catcher->thickness_mgcm2, 0.0), random);
    z_mm += passage.depth_mm;
    if (passage.fate == RayLayer::Fate::Leaves) {
        ++geometricLosses;
        return Point;
    }
    if (passage.fate == RayLayer::Fate::Reacts) {
        ++reactionLosses;
        return Missed;
    }
    if (IsOutside(std::lerp(setup.catcherRadius1_mm, setup.catcherRadius2_mm, passage.depth_mm / catcher->length_mm)))
        return Missed;
    weightSum += weight_pps;
    return Point;
}

int MonteCarloIsolPlot::Follow()
{
    Drift(setup.sourceToTarget_mm);
    if (!PassLayers(before)) return LostBeforeTarget;
    if (IsOutside(setup.targetRadius_mm)) return Missed;

    double rest_mgcm2 = targetOfBeam->thickness_mgcm2;
    if (setup.place == o_isol_catcher::ProjectileStop)
        weight_pps = setup.projectile.GetIntensity(IntensityUnit::pps);
    else {
        const double energy = SampleReactionEnergy();
        if (!(energy > 0)) {
            ++stopped;
            return NoReaction;
        }
        const IonRange& ranges = targetOfBeam->layer.GetRanges();
        const double depth = ranges.GetRange(ray.energy_MeVu) - ranges.GetRange(energy);
        rest_mgcm2 -= depth;
        const bool plotsReaction = setup.place == o_isol_catcher::ReactionPlace;
        if (!PassLayer(*targetOfBeam, depth)) return plotsReaction ? LostBeforeReaction : Point;
        if (plotsReaction) {
            if (IsOutside(setup.targetRadius_mm)) return Missed;
            weightSum += weight_pps;
            return Point;
        }
        if (!reaction->React(ray, random)) {
            ++stopped;
            return NoProduct;
        }
    }
    if (!PassLayer(*targetOfProduct, rest_mgcm2)) return Point;
    if (IsOutside(setup.targetRadius_mm)) return Missed;
    if (!PassLayers(behind)) return Point;
    if (IsOutside(setup.targetRadius_mm)) return Missed;
    Drift(setup.targetToCatcher_mm);
    return IsOutside(setup.catcherRadius1_mm) ? Missed : EnterCatcher();
}

int MonteCarloIsolPlot::TransportRay(double& x, double& y)
{
    x = y = z_mm = 0;
    ++rays;
    double ahead_m;
    ray = beam.Draw(random, ahead_m);
    ray.freePaths = random.Exponential();
    if (const int code = Follow(); code < 0) return code;

    const double z = zMap ? zMap->Interpolate(std::clamp(z_mm, zMap->GetLowEdge(), zMap->GetHighEdge())) : z_mm;
    x = setup.view == o_isol_catcher::XAndY ? ray.x_mm : z;
    switch (setup.view) {
        case o_isol_catcher::ZAndRadius: y = std::hypot(ray.x_mm, ray.y_mm); break;
        case o_isol_catcher::ZAndDistance: y = std::hypot(ray.x_mm, ray.y_mm, z); break;
        case o_isol_catcher::ZAndX: y = ray.x_mm; break;
        default: y = ray.y_mm;
    }
    return Point;
}

void MonteCarloIsolPlot::UpdateRates()
{
    const double perRay = rays > 0 ? 1 / double(rays) : 0;
    survived_percent = 100 * double(rays - reactionLosses - stopped) * perRay;
    efficiency_percent = 100 * double(rays - reactionLosses - stopped - geometricLosses) * perRay;
    rate_pps = weightSum * perRay;
}

void MonteCarloIsolPlot::Restart()
{
    rays = reactionLosses = geometricLosses = stopped = 0;
    weightSum = 0;
    UpdateRates();
}
