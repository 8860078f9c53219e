// What slits and acceptances leave. A cut coordinate is a sum: of where the ions of a momentum stand on the average, and of
// all that spreads them. Behind the cut the sum is known, and everything else follows it as closely as it did before.

#include "numerics/distribution/samples.h"
#include "numerics/numericutilities.h"
#include "transport/convolve.h"
#include "transport/walk.h"

#include <algorithm>
#include <cmath>

// The distribution of a coordinate in one group, with some more terms.
void Walk::SumSpread(int coordinate, distribution& result, std::initializer_list<distribution*> more,
                     const Spread::Term* without)
{
    Scratch::Frame frame(scratch);
    summands.assign(more);
    for (Spread::Term& term : spread) {
        if (&term == without || IsRounding(term.ray[coordinate])) continue;
        summands.push_back(&scratch.Copy(term.shape));
        summands.back()->ScaleAxis(term.ray[coordinate], false);
    }
    const double sigma = std::sqrt(std::max(spread.normal[coordinate][coordinate], 1e-10));
    summands.push_back(&scratch.New());
    summands.back()->FillGauss(-4 * sigma, 4 * sigma, 0, sigma);
    const bool angle = coordinate % 2 == 1;
    result.ConvolveList(static_cast<int>(summands.size()), summands.data(), angle ? FourPointMethod : SplineMethod, angle,
                        0);
}

// Of the centres of all groups, weighted with their ions, or of those within a range and the next ones.
Walk::GroupMoments Walk::CountGroups(int coordinate, DoubleRange range) const
{
    const distrFour& set = Set();
    const int n = set[e4I].GetLastIndex();
    const double* const ions = set[e4I].GetValues();
    const double* centres[Spread::CoordinateCount];
    for (int i = 0; i < Spread::CoordinateCount; ++i) centres[i] = set[CentreOfGroup[i]].GetValues();
    const double* const places = centres[coordinate];
    const auto isNear = [=](int j) {
        const auto [low, high] = std::minmax({places[std::max(j - 1, 0)], places[j], places[std::min(j + 1, n)]});
        return high >= range.low && low <= range.high;
    };
    PointScratch weights(n + 1);
    GroupMoments sum;
    for (int j = 0; j <= n; ++j) {
        const double here = ions[j] > 0 && isNear(j) ? ions[j] * (j == 0 || j == n ? 0.5 : 1) : 0;
        weights.Get()[j] = here;
        sum.ions += here;
        for (int i = 0; i < Spread::CoordinateCount; ++i) sum.mean[i] += here * centres[i][j];
    }
    if (!(sum.ions > 0)) return sum;
    for (double& mean : sum.mean) mean /= sum.ions;
    for (int j = 0; j <= n; ++j) {
        const double share = weights.Get()[j] / sum.ions, place = share * (places[j] - sum.mean[coordinate]);
        for (int i = 0; i < Spread::CoordinateCount; ++i) sum.withPlace[i] += place * (centres[i][j] - sum.mean[i]);
        sum.momentum += share * Sqr(centres[Spread::P][j] - sum.mean[Spread::P]);
    }
    return sum;
}

// How the other coordinates go with one of them, in one group.
static Spread::Ray GetSlopes(const Spread::Covariance& own, int coordinate)
{
    constexpr double Least = 1e-8;    // below, a variance is rounding
    const double variance = own[coordinate][coordinate];
    Spread::Ray slopes = Spread::Along(coordinate);
    for (int c = 0; c < Spread::CoordinateCount; ++c)
        if (c != coordinate && variance > Least) slopes[c] = own[c][coordinate] / variance;
    return slopes;
}

// Keeps the ions whose coordinate lies within the opening. Arriving is the distribution of all of them; leaving that of those
// that pass, unless all within the opening do.
void Walk::CutWithGate(int coordinate, DoubleRange opening, const distribution& arriving, const distribution* leaving)
{
    Scratch::Frame frame(scratch);
    distribution& ofGroup = scratch.New();
    SumSpread(coordinate, ofGroup);
    opening = {std::max(arriving.GetLowEdge(), opening.low), std::min(arriving.GetHighEdge(), opening.high)};
    const Spread::Covariance own = spread.GetCovariance();
    const GroupMoments groups = CountGroups(coordinate);
    const auto momentaTellPlaces = [&](const GroupMoments& some) {
        const double byMomentum = some.withPlace[coordinate];
        return byMomentum > own[coordinate][coordinate] &&
               Sqr(some.withPlace[Spread::P]) > 0.9 * byMomentum * some.momentum;
    };
    // Far from the opening they may do so by another rule.
    const DoubleRange near = {opening.low - ofGroup.GetHighEdge(), opening.high - ofGroup.GetLowEdge()};
    if (momentaTellPlaces(groups) || momentaTellPlaces(CountGroups(coordinate, near))) {
        const double atEdges = (arriving.Value(opening.low) + arriving.Value(opening.high)) * ofGroup.GetSigma();
        // Where hardly any ions stand at the edges, each passes with its group, or not at all.
        if (atEdges < 0.0125 * arriving.IntegralBetween(opening.low, opening.high))
            KeepGroupsWithin(coordinate, opening);
        else
            SortGroupsByPlace(coordinate, opening, ofGroup, own);
    } else {
        distribution& left = scratch.Copy(leaving ? *leaving : arriving);
        left.RestrictRange(opening.low, opening.high);
        left.NormalizeToMax();
        TakePlaceApart(coordinate, opening, left, ofGroup, own, groups);
    }
}

void Walk::KeepGroupsWithin(int coordinate, DoubleRange opening)
{
    const int place = CentreOfGroup[coordinate];
    if (!MoveSetWithin(place, opening.low, opening.high)) return;
    distrFour& set = Set();
    const double rounding = 1e-6 * (opening.high - opening.low);
    for (int j = 0; j <= set[e4I].GetLastIndex(); ++j) {    // the places may turn back, and so leave the opening again
        const double x = set[place].GetValueAt(j);
        if (x < opening.low - rounding || x > opening.high + rounding) set[e4I].SetBin(j, 0);
    }
    set.CombineComponent2(true);
}

namespace {

// The ions up to an abscissa.
class PartialSums {
public:
    PartialSums(const distribution& source, std::vector<double>& memory) : source(source), upTo(memory)
    {
        upTo.resize(source.GetLastIndex() + 1);
        upTo[0] = 0;
        for (int i = 0; i < source.GetLastIndex(); ++i) upTo[i + 1] = Add(i, 1);
    }
    double At(double x) const
    {
        const double place = (x - source.GetXmin()) / source.GetBinWidth();
        if (!(place > 0)) return 0;
        if (place >= source.GetLastIndex()) return upTo.back();
        const int i = static_cast<int>(place);
        return Add(i, place - i);
    }

private:
    const distribution& source;
    std::vector<double>& upTo;

    double Add(int i, double part) const    // of the step behind point i
    {
        const double low = source.GetValueAt(i), rise = source.GetValueAt(i + 1) - low;
        return upTo[i] + (low + rise * part / 2) * part * source.GetBinWidth();
    }
};

}    // namespace

// Each group keeps its share within the opening. False when none are left.
bool Walk::CutGroups(int coordinate, DoubleRange opening, distribution& ofGroup)
{
    distrFour& set = Set();
    const int place = CentreOfGroup[coordinate];
    if (!MoveSetWithin(place, opening.low - ofGroup.GetHighEdge(), opening.high - ofGroup.GetLowEdge())) return false;
    const PartialSums sums(ofGroup, partialSums);
    const double all = sums.At(ofGroup.GetHighEdge());
    for (int j = 0; j <= set[e4I].GetLastIndex(); ++j) {
        const double centre = set[place].GetValueAt(j);
        set[e4I].ScaleBin(j, std::clamp((sums.At(opening.high - centre) - sums.At(opening.low - centre)) / all, 0.0, 1.0));
    }
    return set.HasIntensity();
}

// The momenta tell where the ions are, so the places that are left tell the momenta: each group now holds the ions of one
// place, and their momenta still differ by what spreads the places of one momentum.
void Walk::SortGroupsByPlace(int coordinate, DoubleRange opening, distribution& ofGroup, const Spread::Covariance& own)
{
    constexpr int Carried[] = {e4X, e4AX, e4Y, e4AY, e4P, e4Pd, e4Pu};    // the first by coordinate
    constexpr int Count = std::size(Carried);
    distrFour& set = Set();
    const auto [low, high] = opening;
    const int place = CentreOfGroup[coordinate], n = set[e4I].GetLastIndex();
    if (!MoveSetWithin(place, low - ofGroup.GetHighEdge(), high - ofGroup.GetLowEdge())) return;

    // The centres stand for all places up to the next ones, so those in between count too where they are far apart.
    Scratch::Frame frame(scratch);
    const GroupMoments groups = CountGroups(coordinate);
    const double* const centres = set[place].GetValues();
    const Spread::Ray slopes = GetSlopes(own, coordinate);
    const double width = ofGroup.GetSigma(), shift = ofGroup.GetMean();
    const double apart = std::max(std::abs(centres[n] - centres[0]) / n, 1e-9);
    const int between = static_cast<int>(std::clamp(std::ceil(4 * apart / width), 1.0, 16.0));
    const double step = apart / between;
    distribution& tent = scratch.New();
    tent.SetLimits(-step, step);
    for (int k = 0; k <= n; ++k) tent.SetBin(k, 1 - std::abs(tent.GetBinX(k)) / step);
    distribution& around = scratch.New();
    Convolve(around, {&ofGroup, &tent}, SplineMethod);
    const double* const density = around.GetValues();
    const double nearest = around.GetLowEdge(), bin = around.GetBinWidth(), distance = (high - low) / n;

    constexpr int Sums = Count + 1;    // and the ions themselves
    PointScratch arriving(Sums * (n + 1));
    std::fill_n(arriving.Get(), Sums * (n + 1), 0.0);
    double ions = 0, squares = 0;    // of the centres around their mean at each place
    for (int i = 0; i <= n * between; ++i) {
        const int j = std::min(i / between, n - 1);
        const double t = static_cast<double>(i) / between - j;
        const auto at = [&](const double* values) { return values[j] + (values[j + 1] - values[j]) * t; };
        const double centre = at(centres), weight = at(set[e4I].GetValues()) * (i == 0 || i == n * between ? 0.5 : 1);
        if (!(weight > 0)) continue;
        double carried[Sums];
        for (int c = 0; c < Count; ++c) carried[c] = at(set[Carried[c]].GetValues());
        carried[Count] = 1;
        const int first = std::max(static_cast<int>(std::ceil((centre + nearest - low) / distance)), 0);
        for (int k = first; k <= n; ++k) {
            const double offset = low + k * distance - centre, place = (offset - nearest) / bin;
            if (place >= n) break;
            const int l = static_cast<int>(place);
            const double here = weight * (density[l] + (density[l + 1] - density[l]) * (place - l));
            squares += here * centre * centre;
            double* const sums = arriving.Get() + Sums * k;
            for (int c = 0; c < Sums; ++c) sums[c] += here * carried[c];
        }
    }
    intensity.resize(n + 1);
    for (auto& sum : moved) sum.resize(n + 1);
    int first = n + 1, last = 0;    // places where ions are
    for (int k = 0; k <= n; ++k) {
        const double* const sums = arriving.Get() + Sums * k;
        intensity[k] = sums[Count];
        if (!(intensity[k] > 0)) {
            for (auto& sum : moved) sum[k] = k > 0 ? sum[k - 1] : 0;
            continue;
        }
        first = std::min(first, k), last = k;
        for (int c = 0; c < Count; ++c) moved[c][k] = sums[c] / intensity[k];
        ions += intensity[k];
        squares -= intensity[k] * Sqr(moved[coordinate][k]);
        const double offset = low + k * distance - moved[coordinate][k] - shift;
        for (int c = 0; c < Spread::CoordinateCount; ++c) moved[c][k] += slopes[c] * offset;
    }
    if (!(ions > 0)) {
        set[e4I].Clear();
        return;
    }
    for (auto& sum : moved) {
        std::fill_n(sum.begin(), first, sum[first]);
        std::fill(sum.begin() + last, sum.end(), sum[last]);
    }

    // What spreads the ions of one place: an ion that stands apart from its old group belongs to another one now. Where few
    // momenta reach a place, they leave less room for that.
    const double part = std::sqrt(std::clamp(squares / ions, 0.0, width * width)) / width;
    Spread::Ray perPlace;
    for (int c = 0; c < Spread::CoordinateCount; ++c)
        perPlace[c] = (1 - part) * slopes[c] + part * groups.withPlace[c] / groups.withPlace[coordinate];
    FixPlace(coordinate, perPlace);
    for (int c = 0; c < Spread::CoordinateCount; ++c)
        for (double& value : moved[c]) value += shift * perPlace[c];

    // The momenta must go on rising or falling, also where hardly any ions are.
    std::vector<double>& momenta = moved[Spread::P];
    const int top = static_cast<int>(std::ranges::max_element(intensity) - intensity.begin());
    const double least = 1e-3 * (momenta[n] - momenta[0]) / n, way = least < 0 ? -1 : 1;
    for (int k = top; k < n; ++k)
        if (way * (momenta[k + 1] - momenta[k]) < way * least) momenta[k + 1] = momenta[k] + least;
    for (int k = top; k > 0; --k)
        if (way * (momenta[k] - momenta[k - 1]) < way * least) momenta[k - 1] = momenta[k] - least;

    before.resize(n + 1);
    for (int k = 0; k <= n; ++k) before[k] = low + k * distance;
    distribution& spectrum = scratch.New();
    SpreadOver(momenta.data(), intensity.data(), n, before.data(), spectrum);
    set[e4P].SetXArray(momenta.data());
    set.MapToArgument();
    for (int k = 0; k <= n; ++k)
        for (int c = 0; c < Count; ++c) set[Carried[c]].SetBin(k, moved[c][k]);
    set.SortAll();
    set.LayOut(spectrum.GetLowEdge(), spectrum.GetHighEdge());
    set[e4I].SetValues(spectrum.GetValues());
    set.CombineComponent2(true);
    WidenMomenta(own[Spread::P][Spread::P]);
}

// The places depend on other things than the momentum. What is left of them becomes a term of its own, and the momenta go
// with it as far as they did before.
void Walk::TakePlaceApart(int coordinate, DoubleRange opening, distribution& left, distribution& ofGroup,
                          const Spread::Covariance& own, const GroupMoments& before)
{
    distrFour& set = Set();
    const Spread::Ray slopes = GetSlopes(own, coordinate);
    const double all = std::max(own[coordinate][coordinate] + before.withPlace[coordinate], 1e-20);
    Spread::Ray perPlace;
    for (int c = 0; c < Spread::CoordinateCount; ++c)
        perPlace[c] = c == coordinate ? 1 : (own[c][coordinate] + before.withPlace[c]) / all;

    // Some momenta lose more ions than others.
    if (!CutGroups(coordinate, opening, ofGroup)) return;
    const GroupMoments now = CountGroups(coordinate);
    const double shift = ofGroup.GetMean(), place = left.GetMean(), offset = place - now.mean[coordinate] - shift;
    const double explained =
        before.momentum > 0 ? Sqr(before.withPlace[Spread::P]) / (before.momentum * all) : 0;
    const double stretch =
        now.momentum > 0 ? std::sqrt(std::clamp(before.momentum / now.momentum, 1.0, 1 / (1 - explained))) : 1;
    for (int j = 0; j <= set[e4I].GetLastIndex(); ++j) {
        const double there = set[CentreOfGroup[coordinate]].GetValueAt(j) - now.mean[coordinate];
        for (int c = 0; c < Spread::CoordinateCount; ++c) {
            const double deviation = set[CentreOfGroup[c]].GetValueAt(j) - now.mean[c] - perPlace[c] * there;
            set[CentreOfGroup[c]].SetBin(j, now.mean[c] + slopes[c] * offset + perPlace[c] * shift +
                                                stretch * deviation);
        }
    }

    // It takes the place of the term that had the largest part in it.
    Spread::Term* largest = nullptr;
    double part = spread.normal[coordinate][coordinate];
    for (Spread::Term& term : spread)
        if (const double own = Sqr(term.ray[coordinate] * term.shape.GetSigma()); own > part) part = own, largest = &term;
    const double scale = largest ? largest->ray[coordinate] : 1;
    FixPlace(coordinate, perPlace);
    if (largest) spread.MakeNormal(*largest);
    else largest = &spread.Add({});
    for (int c = 0; c < Spread::CoordinateCount; ++c) largest->ray[c] = perPlace[c] * scale;
    largest->shape = left;
    largest->shape.ShiftAxis(-place);
    largest->shape.ScaleAxis(1 / scale, true);

    AdoptMomenta();
    set.CombineComponent2(true);
    WidenMomenta(own[Spread::P][Spread::P]);
}

// All ions of a group stand at one place from now on, and what has gone with the places is no longer spread.
void Walk::FixPlace(int coordinate, const Spread::Ray& perPlace)
{
    spread.Map([&](Spread::Ray ray) {
        const double place = ray[coordinate];
        for (int c = 0; c < Spread::CoordinateCount; ++c) ray[c] -= place * perPlace[c];
        return ray;
    });
}

// The momentum widths of the groups follow what spreads the momenta, whose variance was another one before.
void Walk::WidenMomenta(double varianceBefore)
{
    distrFour& set = Set();
    const double now = spread.GetCovariance()[Spread::P][Spread::P];
    if (std::abs(now - varianceBefore) <= 1e-6 * now) return;    // also where both are 0
    for (int width : {e4Pd, e4Pu})
        for (int j = 0; j <= set[width].GetLastIndex(); ++j) {
            const double old = std::abs(set[width].GetValueAt(j));
            set[width].SetBin(j, now > varianceBefore ? std::sqrt(old * old + now - varianceBefore)
                                                      : old * std::sqrt(std::max(now, 0.0) / varianceBefore));
        }
    set.CombineComponent2(true);
}
