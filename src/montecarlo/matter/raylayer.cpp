/*
 * Carries one ray at a time through a layer by using up the range it has left. The constructor
 * tabulates straggling, reactions and scattering against that range, so that Cross needs only
 * lookups. Cross first has DrawWay settle how much range the whole layer takes, then walks through
 * it in steps, deflects the slopes, and lets Move update energy, place and time. The methods are
 * const and change only the ray, the track and the random generator they are given.
 */
#include "montecarlo/matter/raylayer.h"

#include "nucdata/collision/losscrosssection.h"
#include "nucdata/compound.h"
#include "nucdata/matter/ionmass.h"
#include "nucdata/matter/straggling.h"
#include "platform/options.h"

constexpr double LowestEnergy_MeVu = 0.01;    // of the tables
constexpr double WidestScattering_rad = 0.174;
constexpr int StepsWherePathMatters = 12;

MatterEffects MatterEffects::FromOptions()
{
    const OptionRecord& o = Options();
    // The order follows the fields of the struct. inField is not among the options and stays false
    // until a caller sets it.
    return {o.strag_ene != 0, o.EnergyStragShape != 0, o.strag_ang != 0, o.strag_lat != 0, o.loss_reaction != 0};
}

RayLayer::RayLayer(const Celement& ion, const Compound& material, MatterEffects effects, double highestEnergy_MeVu)
    : ranges(SelectRangeTable(ion, material)), effects(effects), mass_u(MassInMatter(ion)),
      mmPerMgcm2(0.01 / material.GetDensity()), total_mgcm2(material.GetEntry3()), isGas(material.IsGas())
{
    const double thickness = total_mgcm2, shortest = ranges.GetRange(LowestEnergy_MeVu);
    // The tables stay unfilled here. Cross returns before it reads them if its thickness is zero
    // or negative.
    if (!(thickness > 0 && shortest > 0)) return;
    const double longest = ranges.GetRange(std::min(highestEnergy_MeVu, RangeEnergyGrid.back() / 2));
    const auto overRange = [&](const std::function<double(double range, double energy)>& function) {
        return LogTable(shortest, longest,
                        [&](double range) { return function(range, ranges.GetEnergyFromRange(range)); });
    };

    if (effects.straggling)
        rangeVariance = overRange([&](double range, double energy) {
            // The stopping power is the slope of energy against range, taken over 2% of the range
            // around this point. Dividing by its square turns a variance of energy into one of
            // range.
            const double gain = ranges.GetEnergyFromRange(1.01 * range) - ranges.GetEnergyFromRange(0.99 * range);
            const double stopping = mass_u * gain / (0.02 * range);    // MeV per mg/cm2
            return ranges.GetStragglingCoefficient(energy) / (stopping * stopping);
        });
    if (effects.reactions) {
        const double atoms = material.GetAtomsPerMillibarn() / thickness;
        attenuation =
            overRange([&](double, double E) { return atoms * FusionCrossSectionOnMaterial(ion, material, E); });
    }
    if (effects.scattering || effects.lateral) {
        // So fast an ion is stopped by no layer, and stays far below the widest angle.
        const auto ofFastIon = [&](double t) { return GetAngularStraggling(ion, 20000, material, t); };
        angleByThickness = LogTable(1e-6 * std::min(thickness, longest), 64 * thickness, ofFastIon);
        angleByRange = overRange([&](double range, double energy) {
            // At most 1% of the range is crossed here, so the energy hardly changes and the ratio
            // depends on the energy alone. The factor 0.001 turns mrad into rad and stands in this
            // table only, because the two tables are multiplied.
            const double thin = std::min(thickness, 0.01 * range), unit = ofFastIon(thin);
            return unit > 0 ? 0.001 * GetAngularStraggling(ion, energy, material, thin) / unit : 0;
        });
    }
}

double RayLayer::DrawRange(double energy_MeVu, RayRandom& random) const
{
    double range = ranges.GetRange(energy_MeVu);
    if (effects.straggling)
        range += ranges.GetRangeStraggling(energy_MeVu) * (effects.skewed ? random.SkewedLoss() : random.Gauss());
    return std::max(range, 0.0) * mmPerMgcm2;
}

inline double RayLayer::GetWidth(double range, double way, double thickness) const
{
    // The factor is taken at the range left in the middle of the layer, but never below half the
    // initial range. A range of 100 gives 80 for a thickness of 40, and 50 for a thickness of 300.
    const double middle = std::max(range - thickness / 2, range / 2);
    return std::min(angleByRange.Value(middle) * angleByThickness.Value(way), WidestScattering_rad);
}

double RayLayer::GetScattering(double energy_MeVu) const
{
    return GetWidth(ranges.GetRange(energy_MeVu), total_mgcm2, total_mgcm2);
}

// Straight on, to where this range is left.
inline void RayLayer::Move(Ray& ray, Slopes slopes, double path_mm, double depth_mm, double restRange_mgcm2) const
{
    // Both are kept before SetEnergy overwrites them: the loss needs the old energy, and the time
    // uses the mean of the old and new velocities.
    const double energy = ray.energy_MeVu, beta = ray.beta;
    ray.SetEnergy(ranges.GetEnergyFromRange(restRange_mgcm2));
    ray.loss_MeV += (energy - ray.energy_MeVu) * mass_u;
    ray.x_mm += slopes.x * depth_mm;
    ray.y_mm += slopes.y * depth_mm;
    ray.length_m += 0.001 * path_mm;
    ray.time_ns += 0.002 * NsPerMetre * path_mm / (beta + ray.beta);
}

inline RayLayer::Way RayLayer::DrawWay(double range, double way, RayRandom& random) const
{
    double extra = 0;
    if (effects.straggling) {
        const double variance = rangeVariance.Integral(range) - rangeVariance.Integral(std::max(range - way, 0.0));
        extra = std::sqrt(std::max(variance, 0.0)) * (effects.skewed ? random.SkewedLoss() : random.Gauss());
    }
    // With a range of 10 and a way of 8, an extra of 3 stops the ion after 7, while an extra of 1
    // lets it out with 1 left. The lower bound on the length keeps used / way in Cross finite.
    if (way + extra >= range) return {std::max(range - extra, 1e-6 * range), range, true};
    return {way, std::max(way + extra, 0.0), false};
}

RayLayer::Passage RayLayer::Cross(Ray& ray, double thickness, RayRandom& random, std::vector<TrackPoint>* track,
                                  int slices) const
{
    Passage passage;
    if (track) track->assign(1, {ray, 0});
    if (thickness == 0) return passage;
    double range = ranges.GetRange(ray.energy_MeVu);
    if (!(range > 0)) return {Fate::Stops};
    Slopes slopes = ray.GetSlopes();
    double secant = slopes.Secant();
    if (thickness < 0) {    // a layer of a reversed line gives energy back, and does nothing else
        // The negative thickness makes the range grow and takes place, length and time backwards.
        // The loss comes out negative, hence the absolute value after it.
        Move(ray, slopes, GetLength(thickness * secant), GetLength(thickness), range - thickness * secant);
        ray.loss_MeV = std::abs(ray.loss_MeV);
        return passage;
    }

    const auto [way, used, stops] = DrawWay(range, thickness * secant, random);
    const double usedPerWay = used / way;

    // A single step will do while the ion keeps at least half its range. Otherwise slowing and
    // scattering change along the way, and the path has to follow them.
    const int steps = slices > 0 ? slices : isGas || 2 * used > range ? StepsWherePathMatters : 1;
    const double step = steps == 1 ? thickness : (stops ? way / secant : thickness) / steps;
    const double width = GetWidth(range, way, thickness * secant);
    // Independent deflections add in squares, so dividing by the root of the number of steps gives
    // the full width at the end.
    const double kick = !effects.scattering || effects.inField ? 0 : steps == 1 ? width : width / std::sqrt(steps);

    double depth = 0;
    while (passage.fate == Fate::Leaves && depth < thickness * (1 - 1e-12)) {
        double advance = std::min(step, thickness - depth);
        double rest = range - (steps == 1 ? used : advance * secant * usedPerWay);
        if (rest <= 1e-12 * used) {
            // The step is cut where the range reaches zero. If a range of 2 is left and the step
            // would take 5, it gets 2/5 of its length.
            advance *= range / (range - rest);
            rest = 0;
            passage.fate = Fate::Stops;
        }
        if (effects.reactions) {
            const double freePaths = attenuation.Integral(range) - attenuation.Integral(rest);
            if (freePaths > ray.freePaths) {
                // The place is interpolated within the step: with 0.5 free paths left and 2 in the
                // step, the ion reacts after a quarter of it. As this comes after the test for
                // stopping, an ion can still react on its last step.
                advance *= ray.freePaths / freePaths;
                rest = range - advance * secant * usedPerWay;
                passage.fate = Fate::Reacts;
            }
            ray.freePaths -= freePaths;
        }

        // The ion is deflected in the middle of the step.
        const Slopes before = slopes;
        if (kick > 0 && !slopes.Scatter(kick * random.Gauss(), kick * random.Gauss())) passage.fate = Fate::TurnsBack;
        // The mean of the slopes before and after is what a kick halfway through the step gives.
        Move(ray, {(before.x + slopes.x) / 2, (before.y + slopes.y) / 2}, GetLength(advance * secant),
             GetLength(advance), rest);
        passage.path_mgcm2 += advance * secant;
        depth += advance;
        range = rest;
        if (steps > 1) secant = slopes.Secant();
        if (track) {
            ray.SetSlopes(slopes);
            ray.range_mm = GetLength(range);
            track->push_back({ray, GetLength(depth)});
        }
    }
    if (kick > 0) ray.SetSlopes(slopes);
    if (effects.lateral && !effects.inField) {    // the spread sideways is width x way / sqrt(3); the steps have made most of it
        // A kick in the middle of a step gives 1/4 of (angle x length) squared where continuous
        // scattering gives 1/3. The missing 1/12 per step, summed over n steps of 1/n of the way,
        // leaves width x way / (sqrt(12) x n).
        const double sigma_mm = width * GetLength(way) / (kick > 0 ? std::sqrt(12.0) * steps : std::sqrt(3.0));
        ray.x_mm += sigma_mm * random.Gauss();
        ray.y_mm += sigma_mm * random.Gauss();
    }
    passage.depth_mm = GetLength(depth);
    return passage;
}
