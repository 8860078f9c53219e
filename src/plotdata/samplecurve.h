#pragma once

#include "plotdata/plot.h"

#include <algorithm>

// A function at the given abscissae.
template <class Function> Curve SampleCurve(std::string legend, const std::vector<double>& grid, Function function)
{
    Curve curve(std::move(legend));
    for (double x : grid) curve.Add(x, function(x));
    return curve;
}

// The whole numbers from first on that do not exceed last.
inline std::vector<double> WholeNumberGrid(int first, double last)
{
    std::vector<double> grid;
    for (int i = first; i <= last; ++i) grid.push_back(i);
    return grid;
}

// Marker lines at two values; they stay visible where these coincide.
inline MarkerBand MarkBetween(double a, double b, double leastHalfWidth = 0.01)
{
    return {std::max(std::abs(b - a) / 2, leastHalfWidth), (a + b) / 2};
}
inline MarkerBand MarkAt(double value) { return {1e-4, value}; }
