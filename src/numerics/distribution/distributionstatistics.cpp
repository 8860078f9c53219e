// Extremes, moments, widths and integrals of a distribution.

#include <algorithm>
#include <cmath>
#include <vector>

#include "numerics/distribution/distribution.h"
#include "numerics/distribution/samples.h"
#include "numerics/numericutilities.h"
#include "platform/novalue.h"

namespace {

// Middle of the run of equal values that begins at the first extreme one.
template <class Better>
int FindExtreme(const Array<double>& values, double& extreme, Better better)
{
    const int count = static_cast<int>(values.size());
    int first = -1;
    for (int i = 0; i < count; i++) {
        // Only a strictly better value moves the start, so among equal peaks the first one wins.
        if (!better(values[i], extreme)) continue;
        extreme = values[i];
        first = i;
    }
    // Nothing beat the starting value, for instance when all values are undefined numbers. The
    // extreme then keeps that starting value.
    if (first < 0) return 0;
    int last = first;
    while (last + 1 < count && values[last + 1] == extreme) last++;
    // For 1, 3, 3, 3, 2 the run goes from index 1 to 3, and 2 is returned.
    return (first + last) / 2;
}

// Composite Simpson rule over the points first to last. An odd number of intervals ends with the 3/8 rule.
double Simpson(const double* v, int first, int last, double step)
{
    const int n = last - first;
    v += first;
    if (n < 1) return 0;
    if (n == 1) return (v[0] + v[1]) / 2 * step;
    if (n % 2 != 0) {
        // The last three intervals are split off, which leaves an even number for the recursion:
        // with 7 intervals, points 4 to 7 are done here and 0 to 4 by the plain rule.
        const double end = (v[n - 3] + 3 * v[n - 2] + 3 * v[n - 1] + v[n]) * step * 3 / 8;
        return n == 3 ? end : end + Simpson(v, 0, n - 3, step);
    }
    double odd = 0, even = 0;
    for (int i = 1; i < n; i += 2) odd += v[i];
    for (int i = 2; i < n - 1; i += 2) even += v[i];
    return (v[0] + 4 * odd + 2 * even + v[n]) * step / 3;
}

// Points of half the maximum, as places between 0 and n, and the maximum itself.
struct HalfMaximum {
    int peak;
    double left, right;

    HalfMaximum(const double* v, int n, int maxIndex) : peak(maxIndex), left(0), right(n)
    {
        // A side that never falls below half the maximum keeps its starting value, the end of the
        // grid.
        const double half = v[peak] / 2;
        int j = peak - 1;
        while (j >= 0 && v[j] >= half) j--;
        // The crossing lies between j, below half, and j + 1, not below it, so the two values
        // differ. With v[3] = 2, v[4] = 6 and half = 4 the place is 3.5.
        if (j >= 0) left = InterpolateLinear(v[j], j, v[j + 1], j + 1, half);
        int k = peak + 1;
        while (k <= n && v[k] >= half) k++;
        if (k <= n) right = InterpolateLinear(v[k - 1], k - 1, v[k], k, half);
    }
};

}    // namespace

// ---- extremes

int distribution::GetMaxIndex() const
{
    // The search leaves the largest value in maxCache, so calling this also refreshes the cache,
    // even on a const object.
    maxCache = -1e50;
    return FindExtreme(values, maxCache, [](double a, double b) { return a > b; });
}

int distribution::GetMinIndex() const
{
    minCache = 1e50;
    return FindExtreme(values, minCache, [](double a, double b) { return a < b; });
}

double distribution::GetMaxDefinedValue() const
{
    // Entries without a value are skipped. If none has one, the result is -1e50.
    double largest = -1e50;
    for (const double v : values) {
        if (HasValue(v)) largest = std::max(largest, v);
    }
    return largest;
}

double distribution::GetMinDefinedValue() const
{
    double smallest = 1e50;
    for (const double v : values) {
        if (HasValue(v)) smallest = std::min(smallest, v);
    }
    return smallest;
}

double distribution::GetMinPositiveValue() const
{
    // If no value is positive, 1e50 comes back and callers have to expect it.
    double smallest = 1e50;
    for (const double v : values) {
        if (v > 0) smallest = std::min(smallest, v);
    }
    return smallest;
}

double distribution::GetMaxCachedOrCompute() const
{
    // A maximum of zero or less counts as not computed, so for such a distribution each call
    // searches again.
    if (!(maxCache > 0)) GetMaxIndex();
    return maxCache;
}

double distribution::CentroidOfMaximum(int k) const
{
    const int peak = GetMaxIndex();
    double sum = 0, moment = 0;
    for (int i = std::max(peak - k, 0); i <= std::min(peak + k, n); i++) {
        sum += values[i];
        moment += values[i] * GetBinX(i);
    }
    // Values 1, 3, 2 at positions 4, 5, 6 give 31 / 6, about 5.17. A sum of zero is replaced by 1
    // to avoid the division.
    return moment / (sum == 0 ? 1 : sum);
}

double distribution::GetRefinedMaxPosition(int k) const
{
    // At least two points on either side are wanted, but not more than a quarter of the grid.
    k = std::min(std::max(k, 1) + 1, n / 4);
    const int peak = GetMaxIndex();
    const int first = std::max(peak - k, 0), last = std::min(peak + k, n);
    distribution smooth(*this);
    smooth.SmoothSavitzkyGolay(first, last, false, true, 0, 2);
    // The few intervals around the peak are spread over n new ones. With n = 100 and k = 1, four
    // old intervals become a hundred, and the centroid then covers only k fine points on either
    // side.
    distribution fine(GetBinX(first), GetBinX(last), n);
    for (int i = 0; i <= n; i++) fine.values[i] = std::max(smooth.SplineValue(fine.GetBinX(i)), 0.0);
    return fine.CentroidOfMaximum(k);
}

double distribution::GetRefinedMinPosition(int k) const
{
    k = std::min(std::max(k, 1) + 1, n / 4);
    const int dip = GetMinIndex();
    distribution fine(GetBinX(std::max(dip - k, 0)), GetBinX(std::min(dip + k, n)), n);
    // Negated, the dip becomes a maximum. The weights in the centroid then share their sign, which
    // cancels in the division.
    for (int i = 0; i <= n; i++) fine.values[i] = -Value(fine.GetBinX(i), FourPointMethod, false);
    return fine.CentroidOfMaximum(k);
}

// ---- moments

double distribution::ComputeMoments()
{
    // Everything cached is marked unknown first. The extremes are not computed here; a maxCache
    // below zero makes GetMaxCachedOrCompute search again.
    mean = NoValue;
    sigma = 0;
    maxCache = -1e50;
    minCache = 1e50;
    double sum = 0, moment = 0;
    for (int i = 0; i <= n; i++) {
        // Negative points are cut in the distribution itself, since they would spoil the moments,
        // and a spline made from the old points no longer fits.
        if (values[i] < 0) {
            values[i] = 0;
            splineValid = false;
        }
        sum += values[i];
        moment += values[i] * GetBinX(i);
    }
    // An empty distribution keeps no mean and a sigma of 0.
    if (!(sum > 1e-100)) return sigma;
    mean = moment / sum;
    double squares = 0;
    for (int i = 0; i <= n; i++) squares += Sqr(GetBinX(i) - mean) * values[i];
    // Values 1, 2, 1 at 0, 1, 2 have mean 1 and squares 2, so sigma is the root of 0.5, about
    // 0.707. A single populated point leaves it at 0.
    if (squares > 1e-100) sigma = std::sqrt(squares / sum);
    return sigma;
}

// Not const, because computing the moments may also cut negative points.
double distribution::GetMean()
{
    if (!HasValue(mean)) ComputeMoments();
    return mean;
}

double distribution::GetSigma()
{
    // Zero stands for unknown, so a distribution with no spread is computed again at each call.
    if (sigma == 0) ComputeMoments();
    return sigma;
}

double distribution::RecomputeMax()
{
    maxCache = 0;
    return GetMaxCachedOrCompute();
}

double distribution::RecomputeMean()
{
    mean = NoValue;
    return GetMean();
}

double distribution::RecomputeSigma()
{
    sigma = 0;
    return GetSigma();
}

double distribution::GetSummary(Summary& summary)
{
    summary.mean = GetMean();
    summary.sigma = GetSigma();
    GetNonZeroRange(summary.first, summary.last);
    return summary.mean;
}

// ---- widths

double distribution::GetSigmaFromFWHM(double* points) const
{
    const HalfMaximum half(values.data(), n, GetMaxIndex());
    // If given, points needs room for three positions: left half height, peak and right half
    // height.
    if (points) {
        points[0] = xmin + half.left * step;
        points[1] = GetBinX(half.peak);
        points[2] = xmin + half.right * step;
    }
    // On a descending axis the step is negative, and so is the result.
    return (half.right - half.left) * step / FwhmPerSigma;
}

double distribution::GetFWHM(double* points) const { return GetSigmaFromFWHM(points) * FwhmPerSigma; }

double distribution::GetLeftSigmaFromHalfMax() const
{
    const HalfMaximum half(values.data(), n, GetMaxIndex());
    // The distance from the refined peak to the left half height is doubled, as if the right side
    // were its mirror image.
    return 2 * (GetRefinedMaxPosition(1) - (xmin + half.left * step)) / FwhmPerSigma;
}

double distribution::GetRightSigmaFromHalfMax() const
{
    const HalfMaximum half(values.data(), n, GetMaxIndex());
    return 2 * (xmin + half.right * step - GetRefinedMaxPosition(1)) / FwhmPerSigma;
}

void distribution::GetHalfMaxPoints(double& left, double& centre, double& right, bool hasTwoHumps)
{
    // The centre is the mean, not the peak. Computing it afresh also renews the sigma used for two
    // humps.
    centre = RecomputeMean();
    if (hasTwoHumps) {
        left = centre - GetSigma();
        right = centre + GetSigma();
        return;
    }
    const HalfMaximum half(values.data(), n, GetMaxIndex());
    left = xmin + half.left * step;
    right = xmin + half.right * step;
    if (left > right) std::swap(left, right);
}

double distribution::FindXAtValue(double level, int side) const
{
    // A level outside the range of the values is never crossed, so no search is made.
    if (n < 1 || GetMaxValue() < level || GetMinValue() > level) return NoValue;
    // Side 0 searches upward from the first point, any other side downward from the last.
    const int direction = side == 0 ? 1 : -1;
    int i = side == 0 ? 0 : n;
    // The first point looked at decides whether the crossing is one from below or from above.
    const bool rises = values[i] < level;
    while (i > 0 || direction > 0) {
        if (i == n && direction > 0) break;
        if (rises ? values[i] >= level : values[i] <= level) break;
        i += direction;
    }
    if (n < 2) return InterpolateLinear(values[0], xmin, values[1], xmax, level);
    // The curve through three points needs a neighbour on each side, so a crossing at an end uses
    // the nearest inner point.
    i = std::clamp(i, 1, n - 1);
    return InterpolateQuadratic(values[i - 1], GetBinX(i - 1), values[i], GetBinX(i), values[i + 1], GetBinX(i + 1),
                                level);
}

// ---- peaks and the populated part

double distribution::GetPeakMean()
{
    const auto countAbove = [this](double threshold) {
        return std::count_if(values.begin(), values.end(), [=](double v) { return v > threshold; });
    };
    // With three positive points or fewer there is nothing to cut away, and the plain mean is
    // used.
    if (countAbove(0) > 3) {
        // the highest cut that leaves three points
        const double peak = GetMaxValue();
        // For 9, 7, 5, 2 and a peak of 9.0 the cut goes down from 7.2 until three values lie above
        // it, at 4.5, and the 2 is set to zero. This changes the distribution itself.
        int tenths = 8;
        while (tenths > 0 && countAbove(peak * tenths / 10) < 3) tenths--;
        if (tenths > 0) {
            for (double& v : values) {
                if (v < peak * tenths / 10) v = 0;
            }
            ResetStatistics();
        }
    }
    return GetMean();
}

void distribution::GetHalfPeakMeans(double& lowMean, double& highMean) const
{
    // A copy is needed since GetPeakMean cuts points. The middle point n / 2 belongs to neither
    // half.
    distribution half(*this);
    std::fill(half.values.begin() + n / 2, half.values.end(), 0.0);
    half.ResetStatistics();
    lowMean = half.GetPeakMean();
    half = *this;
    std::fill(half.values.begin(), half.values.begin() + n / 2 + 1, 0.0);
    half.ResetStatistics();
    highMean = half.GetPeakMean();
}

void distribution::GetPositivePartStats(double& fraction, double& meanOut, double& sigmaOut, double& maxValue,
                                        double& maxPosition)
{
    // The mean and sigma come first, as computing them resets the cached maximum that is read
    // after them.
    const auto measure = [&](distribution& d) {
        meanOut = d.GetMean();
        sigmaOut = d.GetSigma();
        maxValue = d.GetMaxCachedOrCompute();
        maxPosition = d.GetMaxPosition();
    };
    // Forces the moments to be computed from the present points.
    mean = NoValue;
    if (GetLowEdge() >= 0) {
        fraction = 1;
        measure(*this);
        return;
    }
    fraction = IntegralFraction(0, GetHighEdge());
    distribution positive(*this);
    // The cut is made on a copy, so this distribution keeps its negative range.
    positive.RestrictRange(0, GetHighEdge());
    measure(positive);
}

std::pair<int, int> distribution::FindPopulatedPart() const
{
    int first = 0, last = n;
    while (first < n && values[first] == 0) first++;
    while (last > 0 && values[last] == 0) last--;
    // With all points zero, first ends at n and last at 0, and the result is 0 and 0.
    return {std::min(first, last), last};
}

double distribution::GetNonZeroRange(double& lo, double& hi) const
{
    int first = 0, last = n;
    while (first <= n && !(values[first] > 0)) first++;
    if (first > n) first = 0;
    while (last > first && !(values[last] > 0)) last--;
    // If no point is positive, both ends go back to the whole grid instead of a range of no width.
    if (last == first && !(values[last] > 0)) last = n;
    lo = GetBinX(first);
    hi = GetBinX(last);
    return hi - lo;
}

void distribution::GetSupport(double& lo, double& hi) const
{
    const double peak = GetMaxValue();
    // An empty distribution has no support, and these limits only mark that. Callers that need
    // real ones check the maximum beforehand.
    if (peak == 0) {
        lo = -1e-50;
        hi = 1e50;
        return;
    }
    const double least = 1e-20 * peak;
    lo = xmin;
    hi = xmax;
    const auto low = [&](int i) { return values[i] < least; };
    // The limit stops at the last zero before the populated part, so 0, 0, 5 starts at the second
    // point. Tiny values below 1e-20 of the peak are passed over only while the next one is tiny
    // too.
    for (int i = 1; i <= n && ((i < n && low(i - 1) && low(i)) || values[i - 1] == 0); i++) lo = GetBinX(i - 1);
    for (int i = n - 1; i >= 0 && ((i > 0 && low(i + 1) && low(i)) || values[i + 1] == 0); i--) hi = GetBinX(i + 1);
    // If the two limits have met or crossed, counted along the axis, one interval at the middle is
    // given.
    if ((hi - lo) * (xmin > xmax ? -1 : 1) <= 0) {
        lo = xmin + n * step / 2;
        hi = lo + step;
    }
}

void distribution::GetSupportCopy(int method, bool log)
{
    double lo, hi;
    if (GetMaxValue() == 0) return;    // an empty one stays where it is
    GetSupport(lo, hi);
    if (lo != xmin || hi != xmax) StretchOver(lo, hi, method, log);
    ResetStatistics();
}

void distribution::StretchOver(double lo, double hi, int method, bool log)
{
    // The old points are set aside with their old axis, because SetLimits and the loop below
    // overwrite both. The samples point into this scratch memory, which must last until the loop
    // ends.
    PointScratch before(n + 1), spline(n + 1);
    std::copy(values.begin(), values.end(), before.Get());
    Samples samples{before.Get(), xmin, xmax, step, n};
    // The second derivatives describe the plain values, so they are of use only without the
    // logarithm.
    if (method == SplineMethod && !log) {
        ComputeEvenSpline(before.Get(), n, step, spline.Get());
        samples.spline2nd = spline.Get();
    }
    SetLimits(lo, hi);
    for (int i = 0; i <= n; i++) values[i] = samples.Value(GetBinX(i), method, log);
}

void distribution::CropToNonZero()
{
    const auto [first, last] = FindPopulatedPart();
    // Both ends have to be worked out before the points are erased and n changes.
    const double newMin = GetBinX(first), newMax = xmax - (n - last) * step;
    // The tail goes first, because erasing the front would shift the index last.
    values.erase(values.begin() + last + 1, values.end());
    values.erase(values.begin(), values.begin() + first);
    n = last - first;
    const double sameStep = step;
    SetAxis(newMin, newMax);
    // Cropping doesn't change the spacing, so the old step is put back. That also holds when one
    // point is left and n is 0.
    step = sameStep;
    ResetStatistics();
}

// ---- integrals

double distribution::Integral() const { return Simpson(values.data(), 0, n, std::abs(step)); }

double distribution::IntegralTrapezoid() const
{
    double sum = (values[0] + values[n]) / 2;
    for (int i = 1; i < n; i++) sum += values[i];
    // The sign follows the step, so a descending axis gives a negative result, unlike Integral.
    return n < 1 ? 0 : sum * step;
}

double distribution::IntegralBetween(double x1, double x2, bool log) const
{
    // The index arithmetic below needs an ascending axis, so a descending one is handled through a
    // copy.
    if (xmin > xmax) {
        distribution ascending(*this);
        ascending.Normalize();
        return ascending.IntegralBetween(x1, x2, log);
    }
    if (!(x1 < x2) || x2 < xmin || x1 > xmax) return 0;
    x1 = std::max(x1, xmin);
    x2 = std::min(x2, xmax);

    // whole pairs of intervals by their points, the pieces at both ends by the curve between the points
    const auto piece = [&](double a, double b) {
        double v[9];
        for (int i = 0; i < 9; i++) v[i] = std::max(Value(a + i * (b - a) / 8, SplineMethod, log), 0.0);
        return Simpson(v, 0, 8, (b - a) / 8);
    };
    // The middle part runs between grid points, from an even index over an even number of
    // intervals. On a grid from 0 with step 1, limits 2.5 and 9.5 give first 4 and last 8, which
    // leaves 2.5 to 4 and 8 to 9.5 for the pieces.
    int first = static_cast<int>((x1 - xmin) / step) + 1;
    int last = std::min(static_cast<int>((x2 - xmin) / step), n);
    if (first % 2 != 0) first++;
    if ((last - first) % 2 != 0) last--;
    // The range is too narrow for a whole pair of intervals, so the curve serves all of it.
    if (last <= first) return piece(x1, x2);
    double sum = Simpson(values.data(), first, last, step);
    if (GetBinX(first) - x1 > 1e-10) sum += piece(x1, GetBinX(first));
    if (x2 - GetBinX(last) > 1e-10) sum += piece(GetBinX(last), x2);
    return sum;
}

double distribution::IntegralBetweenResampled(double x1, double x2, bool log) const
{
    const double low = GetLowEdge(), high = GetHighEdge();
    if (!(x1 < x2) || x2 <= low || x1 >= high) return 0;
    distribution part(*this);
    // The part gets a grid of its own that ends exactly at the limits, so no pieces of intervals
    // are left over.
    part.RestrictRange(std::max(x1, low), std::min(x2, high), FourPointMethod, log);
    return part.Integral();
}

double distribution::IntegralFraction(double x1, double x2, bool log, bool piecewise) const
{
    double part, total;
    if (piecewise) {
        part = IntegralBetweenResampled(x1, x2, log);
        // The total is summed from parts found in the same way, so that their errors match those
        // of the part asked for.
        total = part + IntegralBetweenResampled(GetLowEdge(), std::min(x1, x2), log) +
                IntegralBetweenResampled(std::max(x1, x2), GetHighEdge(), log);
    } else {
        total = Integral();
        part = IntegralBetween(x1, x2, log);
    }
    // Rounding can make the part larger than the total, which counts as 1. An empty total gives 0.
    return total < part ? 1 : total > 0 ? part / total : 0;
}

double distribution::GetMeanValue() const
{
    // Without any width there is no area to divide, so the middle value stands for the mean.
    return n < 1 || std::abs(step) < 1e-20 ? values[n / 2] : Integral() / std::abs(xmax - xmin);
}

double distribution::SumValues() const
{
    double sum = 0;
    for (const double v : values) {
        if (HasValue(v)) sum += v;
    }
    return sum;
}

double distribution::OverlapFraction(const distribution& other, bool log) const
{
    if (other.step > step) return 1;
    distribution common(other);
    common.ResampleOntoGrid(*this, FourPointMethod, log);
    // The smaller value at each point is what both share. An area of 1 in common out of an own
    // area of 4 gives 0.25.
    for (int i = 0; i <= n; i++) common.values[i] = std::min(common.values[i], values[i]);
    return std::min(1.0, common.Integral() / Integral());
}

// ---- normalization

double distribution::NormalizeToMax(bool keepSmall)
{
    const double peak = GetMaxValue();
    if (peak == 0 || peak == 1) return peak;
    // If even the largest value is negative, nothing is divided. Unless keepSmall is set, all
    // points then become 0, which matches the cached maximum of 0.
    const double divisor = peak < 0 ? 1 : peak;
    maxCache = peak < 0 ? 0 : 1;
    for (double& v : values) v /= divisor;
    if (!keepSmall) {
        for (double& v : values) v = v < 1e-12 ? 0 : v;
    }
    splineValid = false;
    return divisor;
}

double distribution::ScaleTo(double total, double present)
{
    if (!(total > 0)) {
        Clear();
        return 0;
    }
    // Points that add up to nothing can't be scaled to a total. They stay as they are, and 0 tells
    // the caller so.
    if (!(present > 0)) return 0;
    for (double& v : values) {
        if (HasValue(v)) v *= total / present;
    }
    splineValid = false;
    // The factor applied is returned: 2.5 for a total of 5 out of 2.
    return total / present;
}

// The area depends on the step while the sum of points does not: 1, 2, 1 at a step of 0.5 have
// area 1.67 but sum 4.
double distribution::NormalizeIntegral(double total) { return ScaleTo(total, Integral()); }

double distribution::NormalizeSum(double total) { return ScaleTo(total, SumValues()); }
