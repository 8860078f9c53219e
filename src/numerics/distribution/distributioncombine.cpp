// Distributions on other grids, cut, added and folded.

#include <algorithm>
#include <cmath>
#include <vector>

#include "numerics/distribution/distribution.h"
#include "numerics/distribution/samples.h"

// Moves distributions onto new grids and combines them: cutting to a range or window, adding,
// taking the smaller or larger of two, weighted sums, and folding with a Gaussian whose width
// changes from point to point. The sources are read by interpolation at the positions of the
// target grid, so they may differ in range and step. Results that depend on the object's own old
// points are first built in scratch memory or a temporary distribution, because changing the axis
// would change what is read. The cached mean, sigma and extremes depend on axis and points, so
// ResetStatistics follows once both are in place.
void distribution::ResampleOntoGrid(const distribution& grid, int method, bool log)
{
    PointScratch resampled(grid.n + 1);
    for (int j = 0; j <= grid.n; j++) resampled.Get()[j] = std::max(Value(grid.GetBinX(j), method, log), 0.0);
    n = grid.n;
    values.assign(resampled.Get(), resampled.Get() + n + 1);
    SetAxis(grid.xmin, grid.xmax);
    name = grid.name;
    label = grid.label;
    ResetStatistics();
}

void distribution::RestrictRange(double a, double b, int method, bool log)
{
    // The limits may come in either order. A grid that already lies inside them stays as it is;
    // otherwise the same n intervals are spread over exactly lo to hi. With n = 100, cutting 0 to
    // 10 down to 2 to 4 refines the step from 0.1 to 0.02.
    const double lo = std::min(a, b), hi = std::max(a, b);
    if (GetLowEdge() >= lo && GetHighEdge() <= hi) return;
    ResampleOntoGrid(distribution(lo, hi, n), method, log);
}

void distribution::CutToWindow(double width, double centre, int method)
{
    width = std::abs(width);
    // A window that misses the grid altogether leaves the distribution unchanged instead of
    // emptying it.
    if (centre + width / 2 < GetLowEdge() || centre - width / 2 > GetHighEdge()) return;
    // The limits given here don't last, as FillRectangleSharp lays its own axis around the window.
    distribution window(xmin, xmax, n);
    window.FillRectangleSharp(width, centre);
    window.MultiplyBy(*this, method, false, false);
    Assign(window);
    ResetStatistics();
}

// The object's own grid stays, so whatever other holds between or beyond these points is not
// picked up. The clamp flag counts only together with extrapolate.
void distribution::AddInterpolated(const distribution& other, int method, bool log, bool clamp, bool extrapolate)
{
    for (int i = 0; i <= n; i++) {
        const double x = GetBinX(i);
        const double v = extrapolate ? other.ValueExtrapolated(x, method, log, clamp) : other.Value(x, method, log);
        // A sum below zero is cut: 0.2 plus -0.5 gives 0.
        values[i] = std::max(values[i] + v, 0.0);
    }
    ResetStatistics();
}

// Neither a nor b may be this object, since its axis and points are overwritten while both are
// being read.
void distribution::PointwiseMin(const distribution& a, const distribution& b, int method, bool log)
{
    ResetStatistics();
    if (b.GetLowEdge() > a.GetHighEdge() || a.GetLowEdge() > b.GetHighEdge()) {
        // Without overlap the minimum is zero everywhere, so an empty distribution on a tiny range
        // around 0 stands for it.
        SetLimits(-1e-5, 1e-5);
        Clear();
        return;
    }
    double aLo, aHi, bLo, bHi;
    a.GetSupport(aLo, aHi);
    b.GetSupport(bLo, bHi);
    // The minimum can only be above zero where both supports overlap: 0 to 4 and 3 to 9 give 3 to
    // 4. The inner min and max put the ends of a descending axis in order.
    SetLimits(std::max(std::min(aLo, aHi), std::min(bLo, bHi)), std::min(std::max(aLo, aHi), std::max(bLo, bHi)));
    for (int i = 0; i <= n; i++) {
        const double x = GetBinX(i);
        values[i] = std::min(a.Value(x, method, log), b.Value(x, method, log));
    }
    ResetStatistics();
}

void distribution::PointwiseMax(const distribution& a, const distribution& b, int method, bool log)
{
    // an empty one has no support that could count
    double lo = 1e50, hi = -1e50;
    for (const distribution* d : {&a, &b}) {
        if (d->GetMaxValue() == 0) continue;
        double first, last;
        d->GetSupport(first, last);
        lo = std::min({lo, first, last});
        hi = std::max({hi, first, last});
    }
    // Both were empty, so lo and hi still have their starting values. The grid edges then give a
    // usable range.
    if (lo > hi) {
        lo = std::min(a.GetLowEdge(), b.GetLowEdge());
        hi = std::max(a.GetHighEdge(), b.GetHighEdge());
    }
    SetLimits(lo, hi);
    for (int i = 0; i <= n; i++) {
        const double x = GetBinX(i);
        values[i] = std::max(a.Value(x, method, log), b.Value(x, method, log));
    }
    ResetStatistics();
}

// Without weights the interpolated points are simply added. With weights, an entry whose weight is
// not positive takes no part, not even in the range. Mode 0 makes the weight the sum of the
// entry's points, mode 1 a factor on its height and mode 2 its area. The sum is built apart, so
// this object may itself be in the list.
void distribution::SumOf(int count, const distribution* const list[], int method, bool log, const double* weights,
                         int weightMode)
{
    const auto takesPart = [&](int k) { return !weights || weights[k] > 0; };
    double lo = 1e50, hi = -1e50;
    for (int k = 0; k < count; k++) {
        if (!takesPart(k)) continue;
        lo = std::min(lo, list[k]->GetLowEdge());
        hi = std::max(hi, list[k]->GetHighEdge());
    }
    if (lo > hi) {    // nothing to add
        Clear();
        return;
    }
    distribution sum(lo, hi, n), component(lo, hi, n);
    for (int k = 0; k < count; k++) {
        if (!takesPart(k)) continue;
        for (int i = 0; i <= n; i++) {
            component.values[i] = std::max(list[k]->Value(component.GetBinX(i), method, log), 0.0);
        }
        // a peak that falls between two points would be lost with its weight
        if (weights && component.SumValues() == 0 && list[k]->GetMaxValue() > 0) {
            // One point with the height of the peak stands in for it, and the scaling below then
            // gives it the weight.
            component.values[component.IndexOf(list[k]->GetMaxPosition())] = list[k]->GetMaxValue();
        }
        if (weights && weightMode == 0) component.NormalizeSum(weights[k]);
        if (weights && weightMode == 1) component.MultiplyValues(weights[k]);
        if (weights && weightMode == 2) component.NormalizeIntegral(weights[k]);
        for (int i = 0; i <= n; i++) sum.values[i] += component.values[i];
    }
    SetLimits(lo, hi);
    values = sum.values;
    ResetStatistics();
}

// A Gaussian at even steps from a distance on, all in widths. Neighbours differ by a factor that itself changes by a
// constant one, so three exponentials serve all points.
static void FillGaussSteps(double* values, int count, double first, double step, double height)
{
    // The ratio of two neighbours at t and t + step is exp(-step * (t + step / 2)), and it shrinks
    // by exp(-step * step) from one pair to the next. With first 0, step 1 and height 1 the values
    // are 1, exp(-0.5) and exp(-2).
    double value = height * std::exp(-first * first / 2), factor = std::exp(-step * (first + step / 2));
    const double change = std::exp(-step * step);
    for (int i = 0; i < count; i++) {
        values[i] = value;
        value *= factor;
        factor *= change;
    }
}

// Both arrays need n + 1 entries, one for each point, and their signs don't matter. Without
// rightWidths the left ones serve both sides. The sum of the points is kept, while the axis grows
// or shrinks to the reach of the peaks.
void distribution::FoldVariableGauss(const double* leftWidths, const double* rightWidths, bool narrow)
{
    double widest = 0;
    for (int i = 0; i <= n; i++) {
        widest = std::max(widest, std::abs(leftWidths[i]));
        if (rightWidths) widest = std::max(widest, std::abs(rightWidths[i]));
    }
    const double least = std::abs(step) / 2;
    // With every width below one step the fold would hardly show on this grid, so nothing is
    // changed.
    if (widest < 2 * least) return;

    const double reachLeft = narrow ? 3 : 4, reachRight = narrow ? 1 : 4;
    const auto leftOf = [&](int i) { return std::max(std::abs(leftWidths[i]), least); };
    const auto rightOf = [&](int i) { return rightWidths ? std::max(std::abs(rightWidths[i]), least) : leftOf(i); };
    double lo = 1e50, hi = -1e50;
    for (int i = 0; i <= n; i++) {
        // Written this way the test also skips undefined numbers that compare false.
        if (!(values[i] > 0)) continue;
        lo = std::min(lo, GetBinX(i) - reachLeft * leftOf(i));
        hi = std::max(hi, GetBinX(i) + reachRight * rightOf(i));
    }
    if (!(lo < hi)) {
        Clear();
        return;
    }

    // Each point becomes a peak with half its area on either side, on a grid of its own. Of that the new grid reads off
    // its values, which add up to that of the point.
    const double newStep = (hi - lo) / n;
    PointScratch peakMemory(n + 1), partMemory(n + 1), sumMemory(n + 1);
    double *const peak = peakMemory.Get(), *const part = partMemory.Get(), *const sum = sumMemory.Get();
    std::fill_n(sum, n + 1, 0.0);
    for (int i = 0; i <= n; i++) {
        if (!(values[i] > 0)) continue;
        const double left = leftOf(i), right = rightOf(i), before = reachLeft * left;
        const double ownStep = (before + reachRight * right) / n, start = GetBinX(i) - before;
        const int below = IndexWithin(before / ownStep, n) + 1;    // points left of the centre
        // The heights 1 / left and 1 / right give both sides the same area whatever their widths.
        // The common factor drops out when the peak is scaled below.
        FillGaussSteps(peak, below, -reachLeft, ownStep / left, 1 / left);
        FillGaussSteps(peak + below, n + 1 - below, (below * ownStep - before) / right, ownStep / right, 1 / right);

        constexpr double Rounding = 1e-9;
        // The leftmost peak starts exactly at lo. Without the allowance a tiny rounding error
        // would push the ceiling to the next point and lose the first one.
        const int first = IndexWithin(std::ceil((start - lo) / newStep - Rounding), n);
        const int last = IndexWithin((start + n * ownStep - lo) / newStep + Rounding, n);
        // These turn an index k of the new grid into a place on the peak's own grid. With lo 0,
        // start 2, newStep 1 and ownStep 0.5, offset is -4 and pace 2, so k = 3 lands on place 2.
        const double offset = (lo - start) / ownStep, pace = newStep / ownStep;
        double total = 0;
        for (int k = first; k <= last; k++) {
            const double place = offset + k * pace;
            const int j = IndexWithin(place, n - 1);
            total += part[k] = peak[j] + (place - j) * (peak[j + 1] - peak[j]);
        }
        if (total > 0) {
            // Scaling by what was really read off keeps the sum exact: parts 1, 2, 1 for a point
            // of 6 become 1.5, 3, 1.5.
            const double scale = values[i] / total;
            for (int k = first; k <= last; k++) sum[k] += scale * part[k];
        } else {    // a peak that falls between two points would be lost with its weight
            sum[IndexWithin((GetBinX(i) - lo) / newStep + 0.5, n)] += values[i];
        }
    }
    // The axis may change only now, because GetBinX had to give the old positions throughout the
    // loop.
    SetLimits(lo, hi);
    std::copy_n(sum, n + 1, values.begin());
    ResetStatistics();
}

double distribution::CopyNonZeroPart(const distribution& source, bool normalize, int method, bool log)
{
    // Copying onto itself would overwrite points that are still to be read, so a copy serves as
    // the source.
    if (&source == this) return CopyNonZeroPart(distribution(source), normalize, method, log);
    // To normalize here means to give the copy the area of the source, not an area of 1. That area
    // is returned, or 1 without normalizing, or 0 if the result was emptied.
    const double factor = normalize ? source.Integral() : 1;
    double lo, hi;
    source.GetNonZeroRange(lo, hi);
    // A single positive point gives a range of no width and ends here too.
    if (lo == hi || factor == 0) {
        Clear();
        return 0;
    }
    SetLimits(lo, hi);
    for (int i = 0; i <= n; i++) values[i] = source.Value(GetBinX(i), method, log);
    ResetStatistics();
    if (normalize) NormalizeIntegral(factor);
    return factor;
}
