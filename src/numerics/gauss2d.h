#pragma once

#include <cmath>
#include <numbers>

// A round Gaussian spot that holds a given total. Both are 0 for a spot without width and for a negative radius.

// Per unit of area, at the distance r from the centre.
inline double Gauss2DSurfaceDensity(double r, double sigma, double total)
{
    if (sigma < 1e-10 || r < 0) return 0;
    const double g = 0.5 / (sigma * sigma);
    return total * g * std::numbers::inv_pi * std::exp(-r * r * g);
}

// Per unit of radius.
inline double Gauss2DRadialDensity(double r, double sigma, double total)
{
    const double density = Gauss2DSurfaceDensity(r, sigma, total);
    return density > 0 ? 2 * std::numbers::pi * r * density : 0;
}
