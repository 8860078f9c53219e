/*
 * Cuts a curve at its gaps into stretches and finds values between the points of each. Split
 * copies the weighted points and calls Prepare, which turns descending points round, falls back to
 * TwoPoints where a smooth method cannot work, and solves the spline. GetValue relies on all of
 * that, so x and y must not change afterwards.
 */
#include "plotdata/drawing/interpolation.h"

#include "platform/novalue.h"

#include <algorithm>

std::vector<CurveStretch> CurveStretch::Split(const Curve& curve, CurveMethod method, Scale values)
{
    std::vector<CurveStretch> stretches;
    for (int i = 0; i < curve.GetCount(); ++i) {
        if (!curve.HasPoint(i)) continue;
        CurveStretch& stretch = stretches.emplace_back();
        stretch.method = method;
        stretch.log = values == Scale::Log;
        // Stops at the gap, which the outer loop then steps over. The stretch has at least one
        // point by then, as Prepare needs.
        for (; i < curve.GetCount() && curve.HasPoint(i); ++i) {
            stretch.x.push_back(curve.x[i]);
            stretch.y.push_back(curve.y[i] * curve.weight);
        }
        stretch.Prepare();
    }
    return stretches;
}

void CurveStretch::Prepare()
{
    if (x.front() > x.back()) {
        std::ranges::reverse(x);
        std::ranges::reverse(y);
    }
    ascending = std::ranges::is_sorted(x);
    // No smooth line goes through a vertical step.
    if (x.size() < 3 || std::ranges::adjacent_find(x) != x.end()) method = CurveMethod::TwoPoints;
    if (!ascending || method != CurveMethod::Spline) return;

    const size_t last = x.size() - 1;
    const auto width = [&](size_t i) { return (x[i + 1] - x[i]) / (x[last] - x[0]); };
    curvature.assign(x.size(), 0);
    std::vector<double> factor(x.size());
    // The natural spline has curvature 0 at both ends; the rest comes from a tridiagonal system,
    // eliminated forwards here and solved backwards in the last loop. Heights 0, 1, 0 at x = 0, 1,
    // 2 give 6 * -4 / 2 = -12 in the middle.
    for (size_t i = 1; i < last; ++i) {
        const double before = width(i - 1), after = width(i), pivot = 2 * (before + after) - before * factor[i - 1];
        const double bend = (y[i + 1] - y[i]) / after - (y[i] - y[i - 1]) / before;
        factor[i] = after / pivot;
        curvature[i] = (6 * bend - before * curvature[i - 1]) / pivot;
    }
    for (size_t i = last - 1; i > 0; --i) curvature[i] -= factor[i] * curvature[i + 1];
}

double CurveStretch::Parabola(size_t first, double at, bool geometric) const
{
    double sum = 0;
    for (size_t k = 0; k < 3; ++k) {
        const size_t i = first + k, a = first + (k + 1) % 3, b = first + (k + 2) % 3;
        sum += (geometric ? std::log(y[i]) : y[i]) * ((at - x[a]) / (x[i] - x[a])) * ((at - x[b]) / (x[i] - x[b]));
    }
    return geometric ? std::exp(sum) : sum;
}

double CurveStretch::GetValue(double at) const
{
    const double rounding = 1e-12 * std::max(std::abs(x.front()), std::abs(x.back()));
    if (!ascending || !(at >= x.front() - rounding && at <= x.back() + rounding)) return NoValue;
    if (at <= x.front()) return y.front();
    if (at >= x.back()) return y.back();

    // The last point at or below this place. Among equal x it is the last of them, so the divisor
    // in the next line is not zero.
    const size_t i = std::ranges::upper_bound(x, at) - x.begin() - 1;
    const double t = (at - x[i]) / (x[i + 1] - x[i]), s = 1 - t;
    const auto positive = [this](size_t from, size_t to) {
        return log && std::all_of(y.begin() + from, y.begin() + to + 1, [](double v) { return v > 0; });
    };
    // Half-way between 1 and 100 this gives 10 on a logarithmic scale and 50.5 on a linear one.
    const double straight = positive(i, i + 1) ? std::pow(y[i], s) * std::pow(y[i + 1], t) : s * y[i] + t * y[i + 1];
    double value = straight;
    if (method == CurveMethod::Spline) {
        const double width = (x[i + 1] - x[i]) / (x.back() - x.front());
        value =
            s * y[i] + t * y[i + 1] - width * width * s * t * ((1 + s) * curvature[i] + (1 + t) * curvature[i + 1]) / 6;
    } else if (method == CurveMethod::ThreePoints) {
        // The parabolas that reach one point to the left and one to the right, blended.
        const size_t left = i > 0 ? i - 1 : 0, right = std::min(i, x.size() - 3);
        // In the first and the last interval both parabolas are the same one. On a logarithmic
        // scale a single point at or below 0 among these keeps the straight value.
        const bool geometric = positive(left, right + 2);
        if (geometric || !log) value = s * Parabola(left, at, geometric) + t * Parabola(right, at, geometric);
    }
    if (!std::isfinite(value)) return straight;
    // A spline or parabola can swing past zero between two points of one sign; it is held at 0
    // there.
    if (y[i] >= 0 && y[i + 1] >= 0) return std::max(value, 0.);
    return y[i] <= 0 && y[i + 1] <= 0 ? std::min(value, 0.) : value;
}
