#include "transport/productsbydepth.h"

#include "nucdata/compound.h"
#include "nucdata/element.h"
#include "nucdata/kinematics.h"
#include "numerics/distribution/distribution.h"
#include "platform/options.h"
#include "transport/energyspreads.h"

#include <algorithm>
#include <cmath>

constexpr int Intervals = 16;
constexpr double FarthestSigma = 5.7, FarthestTail = 18;    // beyond are less than 1e-8 of the ions

static double Sqr(double x) { return x * x; }

void MomentumShape::Widen(double sigma)
{
    down = std::hypot(down, sigma);
    up = std::hypot(up, sigma);
}

// Gaussian, or skewed by rare large losses. The skewed shape of width 1 has a variance of 2.19 and falls with a slope of 4/3:
// a Gaussian with an exponential tail is nearly the same. Of two tails the longer one counts.
void MomentumShape::AddStraggling(double sigma)
{
    if (Options().EnergyStragShape != 1) return Widen(sigma);
    const double slope = 4. / 3 * sigma, shorter = std::min(slope, tail);
    peak += slope;    // the mean stays
    tail = std::max(slope, tail);
    if (shorter > 0) peak -= shorter;
    Widen(std::hypot(0.644 * sigma, shorter));
}

double MomentumShape::GetDensity(double momentum) const
{
    const double x = momentum - peak, sigma = x < 0 ? down : up;
    const double perSigma = 1 / sigma;
    if (tail < 0.05 * sigma) return std::exp(-0.5 * Sqr((x + tail) * perSigma)) * 0.7978845608 / (down + up);
    const double ratio = sigma / tail, argument = (x * perSigma + ratio) * M_SQRT1_2;
    if (argument > 25) return 0;
    return std::exp(x / tail + ratio * ratio / 2) * std::erfc(argument) / (2 * tail);
}

double ProductsByDepth::MomentumOf(double energy_MeVu) const { return MomentumFromEnergyMass(mass_u, energy_MeVu); }
double ProductsByDepth::EnergyOf(double momentum_MeVc) const
{
    return momentum_MeVc > 0 ? EnergyFromMomentumMass(mass_u, momentum_MeVc) : 0;
}

double ProductsByDepth::GetMomentumMade(double rangeBehindFoil, double rest_mgcm2) const
{
    return MomentumOf(ranges.GetEnergyFromRange(rangeBehindFoil + rest_mgcm2));
}

double ProductsByDepth::GetRangeBehindFoil(double leaving_MeVc) const
{
    double energy = EnergyOf(leaving_MeVc);
    if (layer.exists) energy = layer.ranges.GetEnergyFromRange(layer.ranges.GetRange(energy) + layer.thickness_mgcm2);
    return ranges.GetRange(energy);
}

// What spreads the ranges behind the foil, as a spread of the momenta with which the products are made.
void ProductsByDepth::SpreadBy(Depth& at, double rangeBehindFoil, double sigma_mgcm2, bool straggling) const
{
    if (!(sigma_mgcm2 > 0)) return;
    const double less = std::min(sigma_mgcm2, 0.9 * (rangeBehindFoil + at.rest_mgcm2));
    const double sigma = (GetMomentumMade(rangeBehindFoil + sigma_mgcm2, at.rest_mgcm2) -
                          GetMomentumMade(rangeBehindFoil - less, at.rest_mgcm2)) * sigma_mgcm2 / (sigma_mgcm2 + less);
    if (straggling) at.made.AddStraggling(sigma);
    else at.made.Widen(sigma);
}

void ProductsByDepth::Make(const Celement& beam, const Celement& product, const Compound& foil, ArrivingIons arriving,
                           const std::function<MomentumShape(double)>& reaction)
{
    mass_u = product.GetIonMassAtOwnQ();
    ranges = SelectRangeTable(product, foil);
    layer.exists = false;
    const IonRange ofBeam = SelectRangeTable(beam, foil);
    const double thickness = std::max(foil.GetEntry3(), 1e-6), whole = ofBeam.GetRange(arriving.energy_MeVu);
    const auto follow = [&](double depth) {
        Depth at{depth, thickness - depth, ofBeam.GetEnergyFromRange(whole - depth)};
        if (!(at.arriving_MeVu > 0)) return at;
        at.made = reaction(at.arriving_MeVu);
        at.made.Widen(1e-6 * at.made.peak);    // the nucleus of the beam itself is made without any spread
        at.made_MeVu = EnergyOf(at.made.peak);
        at.behind_MeVu = ranges.GetEnergyAfterLayer(at.made_MeVu, at.rest_mgcm2);
        return at;
    };
    // Slow residues get out of a thin part of a thick target. Straggling lets some come from a little deeper.
    const auto leaves = [&](double depth) { return follow(depth).behind_MeVu > 0; };
    open = FindOpenDepths(thickness, std::ref(leaves));
    const double margin = 0.5 * (open.high - open.low);
    const double first = std::max(open.low - margin, 0.0), last = std::min({open.high + margin, thickness, whole});
    part = (last - first) / thickness;
    depths.resize(Intervals + 1);
    for (int i = 0; i <= Intervals; ++i) depths[i] = follow(std::lerp(first, last, double(i) / Intervals));

    const double unevenness = foil.GetThicknessError3() / thickness;
    for (int i = 0; i <= Intervals; ++i) {
        Depth& at = depths[i];
        if (!(at.arriving_MeVu > 0)) continue;
        const Depth &before = depths[std::max(i - 1, 0)], &behind = depths[std::min(i + 1, Intervals)];
        // Slower ions of the beam make slower products.
        const double perRange = (MomentumOf(before.made_MeVu) - MomentumOf(behind.made_MeVu)) /
                                (behind.depth_mgcm2 - before.depth_mgcm2);
        const double straggling = GetStragglingOfWay(ofBeam, arriving.energy_MeVu, whole - at.depth_mgcm2);
        at.made.Widen(perRange * arriving.spread_mgcm2);
        at.made.AddStraggling(perRange * straggling);
        const double left = ranges.GetRange(at.made_MeVu) - at.rest_mgcm2;
        SpreadBy(at, left, GetStragglingOfWay(ranges, at.made_MeVu, left), true);
        if (unevenness > 0) {    // both have a longer way in a thicker foil
            const double thicker = unevenness * at.rest_mgcm2;
            at.made.Widen(perRange * unevenness * at.depth_mgcm2 + GetMomentumMade(left + thicker, at.rest_mgcm2) -
                          GetMomentumMade(left, at.rest_mgcm2));
        }
    }
}

void ProductsByDepth::Send(const Celement& ion, const Compound& foil, ArrivingIons arriving)
{
    mass_u = ion.GetIonMassAtOwnQ();
    ranges = SelectRangeTable(ion, foil);
    layer.exists = false;
    open = {0, foil.GetEntry3()};
    part = 1;
    depths.resize(1);
    Depth& at = depths[0] = {0, foil.GetEntry3(), arriving.energy_MeVu, arriving.energy_MeVu};
    at.behind_MeVu = ranges.GetEnergyAfterLayer(at.made_MeVu, at.rest_mgcm2);
    at.made.peak = MomentumOf(at.made_MeVu);
    const double left = ranges.GetRange(at.made_MeVu) - at.rest_mgcm2;
    SpreadBy(at, left, std::hypot(arriving.spread_mgcm2, foil.GetThicknessError3()), false);
    SpreadBy(at, left, GetStragglingOfWay(ranges, at.made_MeVu, left), true);
    at.made.Widen(1e-6 * at.made.peak);
}

void ProductsByDepth::Cross(const Celement& product, const Compound& material)
{
    layer = {true, SelectRangeTable(product, material), material.GetEntry3()};
    for (Depth& at : depths) {
        const double E = at.behind_MeVu, whole = layer.ranges.GetRange(E);
        if (!(E > 0)) continue;
        const auto before = [&](double spread) {
            return ranges.GetRange(layer.ranges.GetEnergyFromRange(std::max(whole + spread, 0.1 * whole)));
        };
        const auto inFoil = [&](double spread) { return (before(spread) - before(-spread)) / 2; };
        const double left = ranges.GetRange(E);
        SpreadBy(at, left, inFoil(material.GetThicknessError3()), false);
        SpreadBy(at, left, inFoil(GetStragglingOfWay(layer.ranges, E, whole - layer.thickness_mgcm2)), true);
    }
}

DoubleRange ProductsByDepth::GetMomenta() const
{
    const auto behind = [&](double made, double rest) {
        double E = ranges.GetEnergyAfterLayer(EnergyOf(made), rest);
        if (layer.exists) E = layer.ranges.GetEnergyAfterLayer(E, layer.thickness_mgcm2);
        return E > 0 ? MomentumOf(E) : 0;
    };
    DoubleRange all{1e50, 0};
    for (const Depth& at : depths) {
        if (!(at.arriving_MeVu > 0)) continue;
        const auto& [peak, down, up, tail] = at.made;
        all.low = std::min(all.low, behind(peak - FarthestSigma * down - FarthestTail * tail, at.rest_mgcm2));
        all.high = std::max(all.high, behind(peak + FarthestSigma * up, at.rest_mgcm2));
    }
    return all.high > 0 ? all : DoubleRange{};
}

void ProductsByDepth::AddTo(distribution& momenta, double weight) const
{
    const int n = momenta.GetLastIndex();
    const double bin = momenta.GetBinWidth();
    rangesBehindFoil.resize(n + 1), made.resize(n + 1);
    for (int i = 0; i <= n; ++i) rangesBehindFoil[i] = GetRangeBehindFoil(momenta.GetBinX(i));

    const auto add = [&](double rest, MomentumShape shape, double ions) {
        for (int i = 0; i <= n; ++i) made[i] = GetMomentumMade(rangesBehindFoil[i], rest);
        const auto perMomentum = [&](int i) {
            // Hardly any ions are about to stop: their energies fall steeply there.
            if (i == 0) return momenta.GetLowEdge() > bin ? (made[1] - made[0]) / bin : 0;
            return i == n ? (made[n] - made[n - 1]) / bin : (made[i + 1] - made[i - 1]) / (2 * bin);
        };
        const auto [peak, down, up, tail] = shape;
        const int middle = std::clamp(int(std::ranges::lower_bound(made, peak) - made.begin()), 0, n);
        // Straight lines between the points make a spectrum wider by a sixth of the squared step. A peak between two points
        // must not be lost.
        const double step2 = Sqr(perMomentum(middle) * bin);
        for (double* sigma : {&shape.down, &shape.up}) *sigma = std::sqrt(std::max(Sqr(*sigma) - step2 / 6, step2 / 4));
        for (int i = 0; i <= n; ++i)
            if (made[i] > peak - 7 * shape.down - 25 * tail && made[i] < peak + 7 * shape.up)
                momenta.AddAt(i, ions * shape.GetDensity(made[i]) * perMomentum(i));
    };
    if (depths.size() == 1) return add(depths[0].rest_mgcm2, depths[0].made, weight * depths[0].selected);

    const int intervals = int(depths.size()) - 1;
    for (int k = 0; k < intervals; ++k) {
        const Depth &a = depths[k], &b = depths[k + 1];
        if (!(a.arriving_MeVu > 0 && b.arriving_MeVu > 0)) continue;
        // By how much the next depth moves the momenta that ions must have to come out alike.
        const double left = std::max(ranges.GetRange(a.made_MeVu) - a.rest_mgcm2, 0.0);
        const double moved = std::abs((GetMomentumMade(left, b.rest_mgcm2) - b.made.peak) -
                                      (GetMomentumMade(left, a.rest_mgcm2) - a.made.peak));
        const int slices = std::clamp(int(std::ceil(moved / (a.made.down + a.made.tail))), 1, 8);
        for (int s = 0; s < slices; ++s) {
            const double f = (s + 0.5) / slices;
            MomentumShape shape{std::lerp(a.made.peak, b.made.peak, f), std::lerp(a.made.down, b.made.down, f),
                                std::lerp(a.made.up, b.made.up, f), std::lerp(a.made.tail, b.made.tail, f)};
            shape.Widen(0.29 * moved / slices);
            add(std::lerp(a.rest_mgcm2, b.rest_mgcm2, f), shape,
                weight * part / (intervals * slices) * std::lerp(a.selected, b.selected, f));
        }
    }
}
