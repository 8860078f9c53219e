#pragma once

#include <cmath>
#include <vector>

// Abscissae for a curve: intervals + 1 of them, the first and the last exactly as given.

inline std::vector<double> LinearGrid(double first, double last, int intervals)
{
    std::vector<double> grid{first};
    for (int i = 1; i < intervals; ++i) grid.push_back(first + (last - first) * i / intervals);
    grid.push_back(last);
    return grid;
}

// In equal ratios; both limits are positive.
inline std::vector<double> LogGrid(double first, double last, int intervals)
{
    std::vector<double> grid = LinearGrid(std::log(first), std::log(last), intervals);
    for (double& x : grid) x = std::exp(x);
    grid.front() = first;
    grid.back() = last;
    return grid;
}
