/*
 * Sets up, copies and changes a curve sampled on an even grid. Abscissae are computed from xmin
 * and step, so the axis methods hand new ends to SetAxis, which renews step, drops the spline and
 * calls FollowGrid to let a derived class lay its own points again. The cached mean, width and
 * extremes are marked stale or, where the result is known, as in a shift, carried along.
 */
#include "numerics/distribution/distribution.h"

#include <algorithm>
#include <cmath>

#include "numerics/distribution/samples.h"
#include "numerics/numericutilities.h"
#include "platform/novalue.h"
#include "platform/options.h"

distribution::distribution(double first, double last, int count, std::string nameText, std::string labelText)
    : xmin(first), xmax(last), n(count < 0 ? Options().NP : count), values(n + 1), name(std::move(nameText)),
      label(std::move(labelText))
{
    step = (xmax - xmin) / std::max(n, 1);
    if (step == 0) {
        step = 1e-5;
        xmin = -n * 0.5 * step;
        xmax = n * 0.5 * step;
    }
}

distribution::distribution(const distribution& other)
    : xmin(other.xmin), xmax(other.xmax), step((xmax - xmin) / std::max(other.n, 1)), n(other.n), mean(other.mean),
      sigma(other.sigma), maxCache(other.maxCache), minCache(other.minCache), values(other.values), name(other.name),
      label(other.label)
{
}

distribution& distribution::operator=(const distribution& other)
{
    Copy(other);
    // Virtual, so a derived class with stored abscissae can resize and refill them for the n just
    // copied. Copy leaves this out for callers that bring their own abscissae.
    FollowGrid();
    return *this;
}

void distribution::Copy(const distribution& other)
{
    if (this == &other) return;
    n = other.n;
    xmin = other.xmin;
    xmax = other.xmax;
    step = (xmax - xmin) / std::max(n, 1);
    values = other.values;
    name = other.name;
    label = other.label;
    mean = other.mean;
    sigma = other.sigma;
    maxCache = other.maxCache;
    minCache = other.minCache;
    splineValid = false;
}

void distribution::SetAxis(double first, double last)
{
    xmin = first;
    xmax = last;
    step = (xmax - xmin) / std::max(n, 1);
    splineValid = false;
    FollowGrid();
}

void distribution::Clear()
{
    std::fill(values.begin(), values.end(), 0.0);
    mean = xmin;
    sigma = maxCache = minCache = 0;
    splineValid = false;
}

void distribution::SetValues(const double* array)
{
    std::copy_n(array, n + 1, values.begin());
    ResetStatistics();
}

void distribution::SetValuesToAxis()
{
    for (int i = 0; i <= n; i++) values[i] = GetBinX(i);
    ResetStatistics();
}

void distribution::MultiplyValues(double factor)
{
    for (double& v : values) v *= factor;
    splineValid = false;
}

void distribution::AddConstant(double constant)
{
    if (constant == 0) return;
    for (double& v : values) v += constant;
    ResetStatistics();
}

void distribution::ClampNegative()
{
    for (int i = 0; i <= n; i++) {
        if (values[i] >= 0) continue;
        // The left neighbour is already cleaned, the right one is not: 4, -1, 2 becomes 4, 3, 2,
        // but 4, -1, -1, 2 becomes 4, 0, 0, 2.
        const bool between = i > 0 && i < n && values[i - 1] > 0 && values[i + 1] > 0;
        values[i] = between ? (values[i - 1] + values[i + 1]) / 2 : 0;
    }
    splineValid = false;
}

int distribution::FillInnerZeros()
{
    ClampNegative();
    const auto [first, last] = FindPopulatedPart();
    if (last <= first) return 0;
    // At least two points are positive here and none is negative, so a smallest positive value
    // exists. For 2, 0, 5 the gap receives 2e-10 and the result is 1.
    const double tiny = GetMinPositiveValue() * 1e-10;
    int filled = 0;
    for (int i = first; i <= last; i++) {
        if (values[i] != 0) continue;
        values[i] = tiny;
        filled++;
    }
    return filled;
}

void distribution::MultiplyBy(const distribution& other, int method, bool log, bool trim)
{
    for (int i = 0; i <= n; i++) values[i] = std::max(values[i] * other.Value(GetBinX(i), method, log), 0.0);
    ResetStatistics();
    if (trim) GetSupportCopy(method, log);
}

// ---- axis

void distribution::ScaleAxis(double factor, bool reorder)
{
    if (factor == 1) return;
    // A range shrunk this far would have almost no width, so a flat curve of ones, 2e-5 wide,
    // takes its place.
    if (std::abs(factor * step) < 1e-7 && std::abs(factor) < 1e-5) {
        double centre = factor == 0 ? 0 : GetMean();
        if (!HasValue(centre)) centre = (xmin + xmax) / 2;    // nothing in it
        SetAxis(centre - 1e-5, centre + 1e-5);
        std::fill(values.begin(), values.end(), 1.0);
        mean = centre;
        sigma = 1e-5;
        return;
    }
    SetAxis(xmin * factor, xmax * factor);
    // An undefined mean stays as it is, because a scaled marker would pass for a real mean. sigma
    // takes the absolute factor, so mirroring keeps it positive.
    if (HasValue(mean)) {
        mean *= factor;
        sigma *= std::abs(factor);
    }
    if (reorder) Normalize();
}

void distribution::SetLimits(double x1, double x2)
{
    SetAxis(x1, x2);
    mean = xmin + n * step / 2;
    sigma = maxCache = minCache = 0;
}

void distribution::ShiftAxis(double offset)
{
    if (offset == 0) return;
    SetAxis(xmin + offset, xmax + offset);
    if (HasValue(mean)) mean += offset;
}

void distribution::Normalize()
{
    if (!(xmin > xmax)) return;
    std::reverse(values.begin(), values.end());
    // The ends go in by value, so SetAxis can overwrite xmin without losing it.
    SetAxis(xmax, xmin);
    ResetStatistics();
}

int distribution::IndexOf(double x) const
{
    const double place = InterpolateLinear(xmin, 0, GetBinX(n), n, x);
    return place > n ? n : place > 0 ? static_cast<int>(place + 0.5) : 0;
}

int distribution::FindIndexRange(double x, int& lo, int& hi) const
{
    lo = hi = 0;
    const int direction = GetDirection();
    if (direction == 0) return -2;
    if (x < GetLowEdge() || x > GetHighEdge()) return -1;
    for (int i = 0; i <= n; i++) {
        // Counted along the axis, so one test serves both directions. With points 0 to 4, x = 2.5
        // stops at i = 3 and gives lo 2, hi 3; x = 2 gives 1 and 3.
        const double ahead = (GetBinX(i) - x) * direction;
        if (ahead < 0) continue;
        lo = std::max(i - 1, 0);
        hi = ahead == 0 ? std::min(i + 1, n) : i;
        return ahead == 0 ? 0 : 1;
    }
    // Reached when rounding leaves the last computed point just short of an x at the edge.
    return -3;
}

void ReverseDoubleArray(int count, double* array) { std::reverse(array, array + std::max(count, 0)); }
