// Values of a distribution between and beyond its points, and smoothing.

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "numerics/distribution/distribution.h"
#include "numerics/distribution/samples.h"
#include "numerics/fit/linearalgebra.h"
#include "numerics/numericutilities.h"

// ---- between two points

double Samples::ValueOutside(double x) const
{
    // A sum of steps can end a hair past the range, so x within the tolerance of an edge still
    // gets the edge value; farther out the function is 0.
    if (std::abs(x - xmax) <= Rounding(x)) return values[n];
    return std::abs(x - xmin) <= Rounding(x) ? values[0] : 0;
}

// Straight line between the logarithms. Negative values count as 0, and equal ends return at once,
// so below this point at least one end is positive.
double Samples::LinearLog(int i, double t) const
{
    double a = std::max(values[i], 0.0), b = std::max(values[i + 1], 0.0);
    if (a == b) return a;
    if (a > 0 && b > 0) {
        const double r = (1 - t) * LogAt(i) + t * LogAt(i + 1);
        // LogAt gives -99 for values up to 1e-43, so a sum under -98 means practically nothing and
        // becomes a true 0.
        return r < -98 ? 0 : std::exp(r);
    }

    // The edge of the populated part falls off steeply: the empty point stands far below all its neighbours.
    const double before = i > 0 && values[i - 1] > 0 ? values[i - 1] : 1e50;
    // The 1e50 stands for a neighbour that is empty or does not exist, so that the minimum ignores
    // it.
    const double behind = i + 2 <= n && values[i + 2] > 0 ? values[i + 2] : 1e50;
    const double least = std::min(before, behind);
    if (a == 0) {
        // Between 0 and 1, with no smaller neighbour, the empty end becomes 1e-15; halfway the
        // result is then about 3.2e-8. SafeLog is used below because the replaced value is not in
        // the table of logarithms.
        a = std::min(least, b) * 1e-15;
    } else {
        b = std::min(least, a) * 1e-15;
    }
    const double r = (1 - t) * SafeLog(a) + t * SafeLog(b);
    return r < -98 ? 0 : std::exp(r);
}

// Two parabolas through three points each, blended by the distance to the points between which x lies. At the ends of
// the range only one of them exists.
double Samples::FourPoint(int i, double t) const
{
    // The interval lies between y[1] and y[2]. y[0] exists for i > 0 alone and y[3] for i < n - 1
    // alone, so the early returns must stay ahead of their use.
    const double* y = values + i - 1;
    if (n < 2) return y[1] + t * (y[2] - y[1]);
    // The place is counted from the middle of the three points, here y[2], hence t - 1; the left
    // parabola has y[1] in its middle and takes t.
    if (i == 0) return Interpolate3Point(t - 1, y[1], y[2], y[3]);
    const double left = Interpolate3Point(t, y[0], y[1], y[2]);
    if (i == n - 1) return left;
    const double right = Interpolate3Point(t - 1, y[1], y[2], y[3]);
    // At t = 0.25 the left parabola counts 0.75 and the right one 0.25, so the curve passes from
    // one to the other without a jump in slope at the points.
    return (left * std::abs(t - 1) + right * std::abs(t)) / std::max(std::abs(t) + std::abs(t - 1), 1e-10);
}

// The blend of FourPoint applied to logarithms, which keeps the result from going negative. Too
// few points or an empty end leave the work to LinearLog.
double Samples::FourPointLog(int i, double t) const
{
    if (n < 2 || values[i] <= 0 || values[i + 1] <= 0) return LinearLog(i, t);    // 0 between two empty points

    // a parabola does without an empty point; between two of them nothing can be said
    const bool useLeft = i > 0 && values[i - 1] > 0;
    const bool useRight = i < n - 1 && values[i + 2] > 0;
    // In 0, 5, 7, 0 the pair 5 and 7 has no third positive point, so the places between them give
    // 0.
    if (!useLeft && !useRight) return 0;
    const double y1 = LogAt(i), y2 = LogAt(i + 1);
    const double left = useLeft ? Interpolate3Point(t, LogAt(i - 1), y1, y2) : 0;
    const double right = useRight ? Interpolate3Point(t - 1, y1, y2, LogAt(i + 2)) : 0;
    if (!useRight) return std::exp(left);
    if (!useLeft) return std::exp(right);
    return std::exp((left * std::abs(t - 1) + right * std::abs(t)) /
                    std::max(std::abs(t) + std::abs(t - 1), 1e-10));
}

// ---- value at any abscissa

double distribution::Value(double x, int method, bool log) const
{
    // The spline needs second derivatives that SplineValue builds on demand. The Samples made
    // below has none, so the spline method with log ends in LinearLog.
    if (method == SplineMethod && !log) return SplineValue(x);
    return Samples{values.data(), xmin, xmax, step, n}.Value(x, method, log);
}

// Skips the range checks of Samples::Value, so the caller must pass an x inside the range.
double distribution::LinearValue(double x, bool log) const
{
    const Samples samples{values.data(), xmin, xmax, step, n};
    double t;
    const int i = samples.Locate(x, t);
    if (n < 1 || std::abs(t) < 1e-10 * step) return values[i];
    return log ? samples.LinearLog(i, t) : values[i] + t * (values[i + 1] - values[i]);
}

// Beyond an edge the line through the edge point and the middle point n / 2 goes on. With 1 at x =
// 0 and 6 at x = 10, x = -4 gives -1, which clamp turns into 0.
double distribution::ValueExtrapolated(double x, int method, bool log, bool clamp) const
{
    const double low = GetLowEdge(), high = GetHighEdge();
    double value;
    if (x < low) {
        value = InterpolateLinear(low, values[GetLowIndex()], GetBinX(n / 2), values[n / 2], x);
    } else if (x > high) {
        value = InterpolateLinear(high, values[GetHighIndex()], GetBinX(n / 2), values[n / 2], x);
    } else {
        value = Value(x, method, log);
    }
    return clamp && value < 0 ? 0 : value;
}

double distribution::ValueByMode(bool damped, double x, int method, bool log, bool clamp) const
{
    if (damped) {
        const double low = GetLowEdge(), high = GetHighEdge();
        // a hair inside the edge, on the line from there to the middle
        if (x < low || x > high) {
            const double edge = x < low ? low : high;
            // The distance beyond the edge is mirrored inwards and shrunk: edge 10 and x = 110
            // give 9.999. The result thus stays close to the edge value however far out x lies.
            const double inside = edge - (x - edge) * 1e-5;
            const double value = InterpolateLinear(edge, values[x < low ? GetLowIndex() : GetHighIndex()],
                                                   GetBinX(n / 2), values[n / 2], inside);
            return clamp && value < 0 ? 0 : value;
        }
    }
    return ValueExtrapolated(x, method, log, clamp);
}

// ---- spline

void ComputeEvenSpline(const double* values, int n, double step, double* spline2nd)
{
    // The equations S(i-1) + 4 S(i) + S(i+1) = 6 (second difference) / h^2 have the same factors for every spline;
    // after some points they no longer change.
    static const std::array<double, 32> factors = [] {
        std::array<double, 32> f{};
        for (int i = 1; i < 32; i++) f[i] = 1 / (4 - f[i - 1]);
        return f;
    }();
    // Natural ends have no curvature. The zero at n also starts the backward pass, and both arrays
    // need n + 1 places.
    spline2nd[0] = spline2nd[n] = 0;
    const double scale = 6 / (step * step);
    double before = 0;
    for (int i = 1; i < n; i++) {
        const double bend = (values[i + 1] - values[i] - (values[i] - values[i - 1])) * scale;
        // Forward elimination, where before carries the previous result. Values 0, 1, 0 with step
        // 1 give bend -12, and times 1/4 this is -3.
        spline2nd[i] = before = (bend - before) * factors[std::min(i, 31)];
    }
    // Must run downwards, because each point needs the finished value of the point above it.
    for (int i = n - 1; i > 0; i--) spline2nd[i] -= factors[std::min(i, 31)] * spline2nd[i + 1];
}

void distribution::BuildSpline() const
{
    spline2nd.resize(n + 1);
    // ComputeEvenSpline divides by the squared step. Here splineValid is not set, so a later
    // SplineValue may come back.
    if (step == 0) return;
    ComputeEvenSpline(values.data(), n, step, spline2nd.data());
    splineValid = true;
}

// Order 0 is the value, 1 to 3 are derivatives; outside the range the result is 0.
double distribution::SplineValue(double x, int order, bool flatShortcut) const
{
    if (!splineValid) BuildSpline();
    const Samples samples{values.data(), xmin, xmax, step, n, spline2nd.data()};
    // The range may run downwards. The negated tests also send a NaN to the return of 0.
    if (!(xmin < xmax ? x >= xmin && x <= xmax : x >= xmax && x <= xmin)) {
        const double edge = std::abs(x - xmin) < std::abs(x - xmax) ? xmin : xmax;
        if (!(std::abs(x - edge) <= samples.Rounding(x))) return 0;
        x = edge;
    }
    if (xmin == xmax || n < 1) return 0;
    if (flatShortcut && order == 0) {
        double t;
        const int i = samples.Locate(x, t);
        // A cubic swings even between equal points: 5, 5, 6, 5 with step 1 would give 4.85 in the
        // middle of the first interval instead of 5.
        if (values[i] == values[i + 1]) return values[i];
    }
    return samples.Spline(x, order);
}

// ---- smoothing

void distribution::Smooth(bool log, bool clamp)
{
    SmoothSavitzkyGolay(0, n, log, clamp, 0, 2);
    // The call above resets the statistics before it changes the smoothed points, so they have to
    // be reset once more.
    ResetStatistics();
}

void distribution::SmoothSavitzkyGolay(int first, int last, bool log, bool, int halfWidth, int order)
{
    // only the run of positive points with the maximum stays
    const int peak = GetMaxIndex();
    // Both indices walk outwards to the first point that is not positive, or just past the array.
    // In 3, 0, 2, 5, 1, 0 they stop at 1 and 5, and the 3 is cleared.
    int lo = peak, hi = peak;
    while (lo >= 0 && values[lo] > 0) lo--;
    while (hi <= n && values[hi] > 0) hi++;
    std::fill(values.begin(), values.begin() + (lo + 1), 0.0);
    std::fill(values.begin() + std::min(hi, n + 1), values.end(), 0.0);
    ResetStatistics();
    // Without a positive maximum the two fills have already emptied everything.
    if (!(values[peak] > 0)) return;
    lo++;
    hi--;

    // The default is a 32nd of the points: n = 256 gives 8 on each side.
    int w = halfWidth == 0 ? std::max(n / 32, 2) : halfWidth;
    first = std::max(first, lo);
    last = std::min(last, hi);
    if (last <= first) {
        first = 0;
        last = n;
    }
    if (n < 2 * w + 1) w = n / 2 - 1;
    if (w < 2) return;

    // logarithms exist in the run alone; without them the window may look at the zeros beside it
    const int lowest = log ? first : 0, highest = log ? last : n;
    // The sums must read the old values, since the loop overwrites them from left to right.
    Array<double> before = values;
    if (log) {
        for (int i = first; i <= last; i++) before[i] = std::log(std::max(before[i], 1e-43));
    }
    Array<double> weights(4 * w + 1);
    int weightsLeft = -1, weightsRight = -1;
    for (int i = first; i <= last; i++) {
        // the window keeps its 2 w + 1 points near the ends, where the range has them
        int nl = i - std::max(i - w, first), nr = std::min(i + w, last) - i;
        // With w = 4, one point on the left is made up for by seven on the right, again nine in
        // all.
        if (nl < w) nr += w - nl;
        if (nr < w) nl += w - nr;
        nl = std::min(nl, i - lowest);
        nr = std::min(nr, highest - i);
        // A point with nothing on one side keeps its value, as does one whose window has too few
        // points to fix the polynomial.
        if (nl <= 0 || nr <= 0 || nl + nr < order) continue;
        // The weights depend on the shape of the window alone, so they are computed anew only when
        // it changes, near the ends.
        if (nl != weightsLeft || nr != weightsRight) {
            SavitzkyGolayCoefficients(weights.data(), static_cast<int>(weights.size()), nl, nr, 0, order);
            weightsLeft = nl;
            weightsRight = nr;
        }
        double sum = 0;
        for (int k = -nl; k <= nr; k++) sum += weights[k + nl] * before[i + k];
        values[i] = log ? std::exp(sum) : std::max(sum, 0.0);
    }
}

void distribution::SmoothGauss(int first, int last, double width_steps)
{
    const Array<double> before = values;
    const int reach = static_cast<int>(std::clamp(4 * width_steps, 0.0, n + 0.0));
    // The floor avoids a division by zero; a width of 0 gives reach 0 and leaves the points
    // unchanged.
    const double width = std::max(std::abs(step) * width_steps, 1e-10);
    first = std::max(first, 0);
    last = std::min(last, n);
    if (last <= first) {
        first = 0;
        last = n;
    }
    Array<double> kernel(reach + 1);
    for (int k = 0; k <= reach; k++) kernel[k] = std::exp(-Sqr(k * step) / (2 * width * width));
    for (int i = first; i <= last; i++) {
        // Empty points stay empty, yet they pull their neighbours down as zeros in the sum.
        if (!(before[i] > 0)) continue;
        double sum = before[i], weight = 1;
        for (int j = std::max(i - reach, first); j <= std::min(i + reach, last); j++) {
            if (j == i) continue;
            sum += before[j] * kernel[std::abs(j - i)];
            weight += kernel[std::abs(j - i)];
        }
        // Dividing by the weights really used keeps a constant function constant at the ends too.
        // With a width of one step, 1, 2, 1 gives about 1.45 in the middle.
        values[i] = std::max(sum, 0.0) / weight;
    }
    ResetStatistics();
}

double distribution::GetSmoothedValue(int i) const
{
    // 0, 4, 0 gives 2; the end points lack a neighbour and are returned as they are.
    return i <= 0 || i >= n ? values[i] : (values[i - 1] + 2 * values[i] + values[i + 1]) / 4;
}
