/*
 * Interpolates in tables of points and handles plain arrays of doubles. TableFunction63 builds its
 * table once and reads it through TableLookup, which picks the neighbouring points and passes them
 * to the quadratic or linear interpolation.
 */
#include "numerics/numericutilities.h"

#include <algorithm>
#include <array>

#include "platform/novalue.h"

double InterpolateQuadratic(double x1, double y1, double x2, double y2, double x3, double y3, double x)
{
    // Tested before sorting, so a given point returns its own y without rounding, even if another
    // point shares its x.
    if (x == x1) return y1;
    if (x == x2) return y2;
    if (x == x3) return y3;
    if (y1 == y2 && y2 == y3) return y1;

    const auto order = [](double& xa, double& ya, double& xb, double& yb) {
        if (xa > xb) {
            std::swap(xa, xb);
            std::swap(ya, yb);
        }
    };
    order(x1, y1, x2, y2);
    order(x2, y2, x3, y3);
    // The first pair needs a second look: 3, 2, 1 becomes 2, 3, 1, then 2, 1, 3, and is sorted
    // only now.
    order(x1, y1, x2, y2);

    // two points at the same place count as one
    if (x1 == x2) return InterpolateLinear(x2, (y1 + y2) / 2, x3, y3, x);
    if (x3 == x2) return InterpolateLinear(x2, (y2 + y3) / 2, x1, y1, x);

    // beside a flat step a parabola would overshoot
    const bool inFirst = x > x1 && x < x2;
    const bool inSecond = x > x2 && x < x3;
    if (y1 == y2) {
        if (inFirst) return y1;
        if (inSecond) return InterpolateLinear(x2, y2, x3, y3, x);
    }
    if (y2 == y3) {
        if (inSecond) return y2;
        if (inFirst) return InterpolateLinear(x2, y2, x1, y1, x);
    }

    const double q1 = x1 * x1, q2 = x2 * x2, q3 = x3 * x3;
    const double d = (x2 - x3) * q1 - (x1 - x3) * q2 + (x1 - x2) * q3;
    // Rounding can make the determinant 0 although the three places differ.
    if (d == 0) return InterpolateLinear(x2, y2, x3, y3, x);
    return ((x2 - x3) * y1 - (x1 - x3) * y2 + (x1 - x2) * y3) * x * x / d -
           ((q2 - q3) * y1 - (q1 - q3) * y2 + (q1 - q2) * y3) * x / d +
           ((q2 * x3 - q3 * x2) * y1 - (q1 * x3 - q3 * x1) * y2 + (q1 * x2 - q2 * x1) * y3) / d;
}

double TableLookup(double x, const TablePoint* table, int count)
{
    int i = 0;
    while (i < count - 1 && table[i].x < x) i++;
    // i is the first point not below x. An x that is no number stops at 0 and ends here too.
    if (i == 0 || i >= count - 1) return NoValue;
    const TablePoint &a = table[i - 1], &b = table[i];
    // With a single point below x there are too few for a parabola.
    if (i == 1) return InterpolateLinear(a.x, a.y, b.x, b.y, x);
    const TablePoint& before = table[i - 2];
    return InterpolateQuadratic(before.x, before.y, a.x, a.y, b.x, b.y, x);
}

double TableFunction63(double x)
{
    constexpr double LastX = 4.2;
    // steps of 0.02 up to 0.4, then of 0.1; the last four rows close the table
    static const std::array<TablePoint, 63> table = [] {
        std::array<TablePoint, 63> points{};
        // The last point set is i = 58 at 4.2. The rows behind it keep it usable, since
        // TableLookup refuses the last row.
        for (int i = 0; i < 59; i++) {
            const double place = i <= 20 ? i * 0.02 : 0.4 + (i - 20) * 0.1;
            points[i] = {place, std::erf(place)};
        }
        return points;
    }();
    // TableLookup has no value at its first point, so 0 is answered here.
    if (x == 0) return 0;
    const double sign = x < 0 ? -1 : 1;
    x = std::abs(x);
    return x > LastX ? sign : sign * TableLookup(x, table.data(), static_cast<int>(table.size()));
}

void ZeroDoubles(double* array, int count) { std::fill_n(array, std::max(count, 0), 0.0); }

void FillDoubles(double* array, double value, int size_bytes)
{
    // The size is in bytes: 80 fills 10 doubles. It is clamped before the division, because sizeof
    // is unsigned and would turn a negative size into a huge count.
    std::fill_n(array, std::max(size_bytes, 0) / sizeof(double), value);
}

void CopyDoubles(double* destination, const double* source, int count)
{
    std::copy_n(source, std::max(count, 0), destination);
}
