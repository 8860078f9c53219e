/*
 * Builds tables of functions and densities together with their running integrals, so that rays
 * need only lookups. All integrals follow the trapezoid rule, which is exact for the straight
 * lines between the points.
 */
#include "montecarlo/rays/raytables.h"

#include "numerics/distribution/distribution.h"

#include <cmath>

// last is calculated from first, so first has to be declared before it. With low at knot 10 and
// high at knot 20, first is 9, last is 12, and the pieces from 1 on start at knots 10 to 21.
LogTable::LogTable(double low, double high, const std::function<double(double)>& function)
    : first(Knots::Below(low) - 1), last(Knots::Below(std::max(high, low)) + 1 - first)
{
    pieces.resize(last + 1);
    for (int i = 1; i <= last; ++i) {
        Piece &piece = pieces[i], &before = pieces[i - 1];
        piece.x = Knots::At(first + i);
        piece.y = function(piece.x);
        if (i == 1) before.y = piece.y;    // the first piece reaches down to 0
        before.slope = (piece.y - before.y) / (piece.x - before.x);
        piece.integral = before.integral + (piece.x - before.x) * (piece.y + before.y) / 2;
    }
}

EvenTable::EvenTable(double low, double high, int intervals, const std::function<double(double)>& function)
    : values(intervals + 2), low(low), perStep(high > low ? intervals / (high - low) : 0), end(intervals)
{
    for (int i = 0; i <= intervals; ++i) values[i] = function(low + (high - low) * i / intervals);
    // The extra copy of the last value gives the upper end a right neighbour too.
    values.back() = values[intervals];
}

SampledDensity::SampledDensity(const distribution& density)
    : values(density.GetLastIndex() + 1), sums(values.size()), low(density.GetXmin()), step(density.GetBinWidth())
{
    for (size_t i = 0; i < values.size(); ++i) {
        // Negative densities count as 0, so the sums never fall and FindPlace can search them by
        // halving.
        values[i] = std::max(density.GetValueAt(int(i)), 0.0);
        if (i > 0) sums[i] = sums[i - 1] + step * (values[i - 1] + values[i]) / 2;
    }
}

double SampledDensity::Integral(double x) const
{
    const int intervals = int(values.size()) - 1;
    const double place = std::clamp((x - low) / step, 0.0, double(intervals));
    // The last interval also takes the upper end, so values[i + 1] exists. This needs at least two
    // points.
    const int i = std::min(int(place), intervals - 1);
    const double part = place - i;
    return sums[i] + step * part * (values[i] + part * (values[i + 1] - values[i]) / 2);
}

double SampledDensity::FindPlace(double integral) const
{
    const auto i = std::upper_bound(sums.begin() + 1, sums.end() - 1, integral) - sums.begin() - 1;
    const double rest = (integral - sums[i]) / step;
    // Solves the quadratic for the part of the interval in a form that never divides by the slope,
    // so flat intervals work too. With values 0 and 2, step 1 and a rest of 0.25, the root is 1
    // and the part 0.5, just what Integral turns back into 0.25.
    const double root =
        values[i] + std::sqrt(std::max(values[i] * values[i] + 2 * (values[i + 1] - values[i]) * rest, 0.0));
    return low + step * (double(i) + (root > 0 ? std::clamp(2 * rest / root, 0.0, 1.0) : 0));
}
