// Values of a distribution with free abscissae between and beyond its points, smoothing and other grids.

#include <algorithm>
#include <cmath>
#include <vector>

#include "numerics/distribution/distribution2.h"
#include "numerics/distribution/samples.h"
#include "numerics/numericutilities.h"

namespace {

double Clamp(bool clamp, double value) { return clamp && value < 0 ? 0 : value; }

}    // namespace

// Unless exact is set, x lies strictly between the points i and i + 1, so callers may divide by
// the width of the interval. Among equal abscissae inside an ascending grid the last one is found:
// 0, 1, 1, 2 with x = 1 gives i = 2.
bool distribution2::Locate(double x, int& i, bool& exact) const
{
    const Order& o = GetOrder();
    const double* X = abscissae.data();
    if (o.direction == 0 || n < 1 || !(x >= X[o.low] && x <= X[o.high])) {
        i = 0;
        exact = n < 1 && x == X[0];
        return exact;
    }
    if (X[o.low] == X[o.high]) {    // all at the same place
        i = 0;
        return exact = true;
    }
    // Most grids are nearly even, so the place follows from x itself; otherwise it is searched by halving.
    const auto behind = [=](int j) { return o.direction > 0 ? X[j] <= x : X[j] > x; };
    const double place = (x - xmin) / step;
    // The range is tested before the cast, as a quotient outside 0 to n must not become an index.
    i = place > 0 && place < n ? static_cast<int>(place) : 0;
    if (!behind(i) || (i < n - 1 && behind(i + 1))) {
        int count = n;    // points 0 to n - 1
        i = 0;
        // The wanted point stays among the count points from i on. With n = 5 the count goes 5, 3,
        // 2, 1.
        while (count > 1) {
            const int half = count / 2;
            i += behind(i + half) ? half : 0;
            count -= half;
        }
    }
    exact = X[i] == x;
    // A descending search stops one point early when x sits on a point, an ascending one when x is
    // the last abscissa.
    if (!exact && X[i + 1] == x) {
        exact = true;
        i++;
    }
    return true;
}

double distribution2::InterpolateBetween(double x, int i, bool log, bool clamp) const
{
    double a = values[i], b = values[i + 1];
    if (log) {
        a = std::max(a, 0.0);
        b = std::max(b, 0.0);
    }
    if (a == b) return Clamp(clamp, a);
    if (!log) return Clamp(clamp, InterpolateLinear(abscissae[i], a, abscissae[i + 1], b, x));

    // the edge of the populated part falls off steeply, as on an even grid
    if (a == 0 || b == 0) {
        // A zero end has no logarithm and becomes 1e-15 of the smallest positive value among the
        // other end and the neighbours. From 0 to 4 without a smaller neighbour, halfway gives
        // sqrt(4 * 4e-15), about 1.3e-7.
        const double before = i > 0 && values[i - 1] > 0 ? values[i - 1] : 1e50;
        const double behind = i + 2 <= n && values[i + 2] > 0 ? values[i + 2] : 1e50;
        (a == 0 ? a : b) = std::min({before, behind, std::max(a, b)}) * 1e-15;
    }
    const double r =
        InterpolateLinear(abscissae[i], Samples::SafeLog(a), abscissae[i + 1], Samples::SafeLog(b), x);
    return r < -98 ? 0 : std::exp(r);
}

double distribution2::InterpolateBracket(double x, int method, bool log, bool clamp) const
{
    if (method == SplineMethod && !log) return SplineValue(x);
    int i;
    bool exact;
    if (!Locate(x, i, exact)) return 0;
    if (exact) return values[i];

    // the points of the interval and the next one; at the upper end they are counted backwards
    const int way = i > 0 && i >= n - 1 ? -1 : 1;
    // Interval 4 takes the points 4, 5, 6. The last interval has no next point, so n, n - 1, n - 2
    // serve. With n = 1 there is no i2, and the test of n below comes before its use as an index.
    const int i0 = way < 0 ? n : i, i1 = i0 + way, i2 = i1 + way;
    bool parabola = method > LinearMethod && n > 1 && std::abs(abscissae[i2] - abscissae[i1]) >= 0.001;
    double y0 = values[i0], y1 = values[i1], y2 = parabola ? values[i2] : 0;
    if (log) {
        if (y0 <= 1e-43 && y1 <= 1e-43) return 0;
        y0 = Samples::SafeLog(y0);
        y1 = Samples::SafeLog(y1);
        if (y2 <= 1e-43) parabola = false;
        if (parabola) y2 = std::log(y2);
    }
    const double r = parabola ? InterpolateQuadratic(abscissae[i0], y0, abscissae[i1], y1, abscissae[i2], y2, x)
                              : InterpolateLinear(abscissae[i0], y0, abscissae[i1], y1, x);
    return Clamp(clamp, log ? std::exp(r) : r);
}

double distribution2::InterpolateBlended(double x, int method, bool log, bool clamp) const
{
    if (method == SplineMethod && !log) return SplineValue(x);
    int i;
    bool exact;
    if (!Locate(x, i, exact)) return 0;
    if (exact) return values[i];
    const double* v = values.data();
    if (log && v[i] <= 0 && v[i + 1] <= 0) return 0;
    if (method != FourPointMethod || n < 2 || (log && (v[i] <= 0 || v[i + 1] <= 0))) {
        return InterpolateBetween(x, i, log, clamp);
    }

    const bool useLeft = i > 0 && !(log && v[i - 1] <= 0);
    const bool useRight = i < n - 1 && !(log && v[i + 2] <= 0);
    // Reached only with log, when no neighbour is positive. The 0 disagrees with the positive
    // bracket value, so Interpolate falls back to the line between the two logarithms.
    if (!useLeft && !useRight) return 0;
    const auto y = [&](int j) { return log ? Samples::SafeLog(v[j]) : v[j]; };
    const auto parabola = [&](int j) {
        return InterpolateQuadratic(abscissae[j], y(j), abscissae[j + 1], y(j + 1), abscissae[j + 2], y(j + 2), x);
    };
    double r;
    if (useLeft && useRight) {
        const double d1 = std::abs(abscissae[i] - x), d2 = std::abs(abscissae[i + 1] - x);
        // Each parabola is weighted by the distance to the far point, so a quarter of the way
        // along the left one counts 0.75. Towards an inner point the same parabola remains from
        // both sides, which keeps the slope continuous.
        r = (parabola(i - 1) * d2 + parabola(i) * d1) / std::max(d1 + d2, 1e-10);
    } else {
        r = parabola(useLeft ? i - 1 : i);
    }
    return Clamp(clamp, log ? std::exp(r) : r);
}

double distribution2::Interpolate(double x, int method, bool log, bool clamp) const
{
    if (method == SplineMethod && !log) return SplineValue(x);
    if (method < LinearMethod || method > SplineMethod) method = LinearMethod;
    if (method == LinearMethod) {
        // where no logarithm is missing both ways of interpolation are the same straight line
        int i;
        bool exact;
        if (!Locate(x, i, exact)) return 0;
        if (exact) return values[i];
        if (!log || (values[i] > 1e-43 && values[i + 1] > 1e-43)) return InterpolateBetween(x, i, log, clamp);
    }

    // The parabola through the next three points is taken as long as the blend of two agrees with it.
    const double blended = InterpolateBlended(x, method, log, clamp);
    const double bracket = InterpolateBracket(x, method, log, clamp);
    const double difference = std::abs(blended - bracket);
    // Both have to be zero or both not, and with log their difference may not exceed either one: 3
    // against 2 passes, 3 against 1 does not.
    const bool agree = (blended == 0) == (bracket == 0) &&
                       !(log && (difference > std::abs(bracket) || difference > std::abs(blended)));
    if (agree) return bracket;
    return method == LinearMethod ? blended * 0.99999 : InterpolateBlended(x, LinearMethod, log, clamp);
}

double distribution2::ValueExtrapolated(double x, int method, bool log, bool clamp) const
{
    const Order& o = GetOrder();
    const int edge = x < abscissae[o.low] ? o.low : x > abscissae[o.high] ? o.high : -1;
    if (edge < 0) return Interpolate(x, method, log, clamp);
    // Neither log nor clamp applies out here, so the line may drop below 0. With values 1 to 5 at
    // the abscissae 0 to 4, x = -2 gives -1.
    return InterpolateLinear(abscissae[edge], values[edge], abscissae[n / 2], values[n / 2], x);
}

// ---- spline

void distribution2::BuildSpline() const
{
    // The order of the points is no part of the function that they describe.
    if (GetDirection() <= 0) const_cast<distribution2*>(this)->SortByX();

    // Natural spline: the second derivatives at both ends stay 0. Those between solve a
    // tridiagonal system, eliminated upwards and then substituted back from n - 1.
    spline2nd.assign(n + 1, 0);
    PointScratch factors(n + 1);
    double* const f = factors.Get();
    f[0] = 0;
    const auto width = [this](int i) {
        const double h = std::abs(abscissae[i + 1] - abscissae[i]);
        return h == 0 ? 1e-50 : h;
    };
    double h = n > 0 ? width(0) : 1, slope = n > 0 ? (values[1] - values[0]) / h : 0;
    for (int i = 1; i < n; i++) {
        const double nextH = width(i), nextSlope = (values[i + 1] - values[i]) / nextH;
        const double pivot = 2 * (h + nextH) - h * f[i - 1];
        f[i] = nextH / pivot;
        // Values 0, 1, 0 at 0, 1, 2: the slopes are 1 and -1, the pivot is 4 and the result 6 * -2
        // / 4 = -3.
        spline2nd[i] = (6 * (nextSlope - slope) - h * spline2nd[i - 1]) / pivot;
        h = nextH;
        slope = nextSlope;
    }
    for (int i = n - 1; i > 0; i--) spline2nd[i] -= f[i] * spline2nd[i + 1];
    splineValid = true;
}

double distribution2::SplineValue(double x, int order, bool flatShortcut) const
{
    // This comes first because building may reorder the points, and the edges and indices below
    // refer to the sorted ones.
    if (!splineValid) BuildSpline();
    const double low = GetLowEdge(), high = GetHighEdge();
    const double edge = std::clamp(x, low, high);
    if (std::abs(x - edge) * 1e8 > std::max(std::abs(x), 1.0)) return 0;    // rounding at the edges is forgiven
    int i;
    bool exact;
    if (!Locate(edge, i, exact) || n < 1) return 0;
    // Locate returns n for the last point, but the formulas need a point i + 1.
    i = std::min(i, n - 1);
    if (flatShortcut && order == 0 && values[i] == values[i + 1]) return values[i];
    const double h = std::abs(abscissae[i + 1] - abscissae[i]);
    if (h == 0) return values[i];
    // t runs from 0 to 1 across the interval. For the values 0, 1, 0 at 0, 1, 2, x = 0.5 has S =
    // 0, dS = -3 and slope 9, which gives 0.6875.
    const double t = std::abs(edge - abscissae[i]) / h, q = h * h / 6;
    const double S = spline2nd[i], dS = spline2nd[i + 1] - S;
    const double slope = (values[i + 1] - values[i]) / q - 3 * S - dS;
    switch (order) {
        case 0: return values[i] + q * t * (slope + t * (3 * S + t * dS));
        case 1: return (slope + t * (6 * S + 3 * t * dS)) * q / h;
        case 2: return S + t * dS;
        case 3: return dS / h;
        default: return 0;
    }
}

// ---- smoothing

void distribution2::SmoothGauss(int first, int last, double width_steps)
{
    // The loops below stop at the first abscissa more than 3 widths away, which needs ascending
    // points. first and last mean places in the sorted order.
    SortByX();
    const double width = step * width_steps;
    if (!(width > 0)) return;
    // The sums read this copy, so a smoothed value does not feed into its neighbours.
    const Array<double> before = values;
    first = std::max(first, 0);
    last = std::min(last, n);
    if (first >= last) {
        first = 0;
        last = n;
    }
    for (int i = first; i <= last; i++) {
        double sum = before[i], weight = 1;
        const auto add = [&](int j) {
            const double e = std::exp(-Sqr((abscissae[j] - abscissae[i]) / width) / 2);
            sum += before[j] * e;
            weight += e;
        };
        for (int j = i + 1; j <= last && abscissae[j] - abscissae[i] <= 3 * width; j++) add(j);
        for (int j = i - 1; j >= 0 && abscissae[i] - abscissae[j] <= 3 * width; j--) add(j);
        // Dividing by the weights leaves a constant curve as it is, at the ends too.
        values[i] = sum / weight;
    }
    ResetStatistics();
}

// ---- other grids

void distribution2::AddInterpolatedX(const distribution2& other, int method, bool log, bool clamp, bool extrapolate)
{
    for (int i = 0; i <= n; i++) {
        const double x = abscissae[i];
        const double v = extrapolate ? other.ValueExtrapolated(x, method, log, clamp)
                                     : other.Interpolate(x, method, log, clamp);
        values[i] = std::max(values[i] + v, 0.0);
    }
    ResetStatistics();
}

void distribution2::SampleFrom(const distribution2& source, int method, bool log, bool clamp, bool extrapolate)
{
    // Along rising abscissae the search for each point goes on where that for the last one has ended.
    const bool straight = method == LinearMethod && !log && source.n > 0 && source.GetOrder().direction > 0;
    const double *X = source.abscissae.data(), *Y = source.values.data();
    for (int i = 0, k = 0; i <= n; i++) {
        const double x = abscissae[i];
        double v;
        // x below the last abscissa makes the search stop in time. Where the abscissae of this one
        // fall, x is not above X[k] and the general way takes over.
        if (straight && x > X[k] && x < X[source.n]) {
            while (X[k + 1] <= x) k++;
            v = Y[k] + (Y[k + 1] - Y[k]) * (x - X[k]) / (X[k + 1] - X[k]);
        } else {
            v = extrapolate ? source.ValueExtrapolated(x, method, log, clamp) : source.Interpolate(x, method, log, clamp);
        }
        // The spline and the line beyond the edges take no notice of clamp, so it is applied here.
        values[i] = Clamp(clamp, v);
    }
    name = source.name;
    label = source.label;
    UpdateLimits();
    ResetStatistics();
}

void distribution2::ResampleOnto(const distribution2& grid, int method, bool log, bool clamp, bool extrapolate)
{
    // This has to be a separate object, as SampleFrom still reads this one while it fills the new
    // values. SampleFrom also hands over the names of its source, so they survive the change of
    // grid.
    distribution2 resampled(grid);
    resampled.SampleFrom(*this, method, log, clamp, extrapolate);
    *this = resampled;
}

void distribution2::ResampleOntoUniform(const distribution& grid, int method, bool log, bool clamp, bool extrapolate)
{
    ResampleOnto(distribution2(grid), method, log, clamp, extrapolate);
}

void distribution2::CombineWeighted(double first, double last, int method, bool log, bool clamp, bool extrapolate)
{
    ResampleOnto(distribution2(first, last, n), method, log, clamp, extrapolate);
}

void distribution2::SumOf(int count, const distribution2* const list[], int method, bool log, int gridMode,
                          const double* integralWeights)
{
    const auto takesPart = [&](int k) { return std::abs(list[k]->SumValues()) > 0; };
    double lo = 1e50, hi = -1e50;
    for (int k = 0; k < count; k++) {
        if (!takesPart(k)) continue;
        lo = std::min(lo, list[k]->GetLowEdge());
        hi = std::max(hi, list[k]->GetHighEdge());
    }
    // The sum grows in a copy, so this one may itself be in the list. When no component takes
    // part, the old grid remains with all values 0.
    distribution2 sum(*this);
    std::fill(sum.values.begin(), sum.values.end(), 0.0);
    if (lo <= hi) {
        if (gridMode == 0 || hi - lo < 1) {
            sum.SetLimits(lo, hi);
        } else {
            BuildEnergyGrid(sum.abscissae.data(), n + 1, 0.9999 * hi, lo, false);
            // The abscissae were written directly, not through SetX, so limits and order have to
            // be renewed before sampling.
            sum.AbscissaeChanged();
        }
        distribution2 component(sum);
        for (int k = 0; k < count; k++) {
            if (!takesPart(k)) continue;
            component.SampleFrom(*list[k], method, log, true, false);
            // The weights go by place in the list, skipped components included. Scaling follows
            // the sampling, so the integral holds on the common grid.
            if (integralWeights) component.NormalizeIntegral(integralWeights[k], true, false);
            for (int i = 0; i <= n; i++) sum.values[i] += component.values[i];
        }
    }
    *this = sum;
    ResetStatistics();
}
