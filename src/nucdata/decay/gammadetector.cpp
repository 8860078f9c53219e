/*
 * Computes the efficiency of a gamma detector in percent as the product of a geometric share and
 * an energy-dependent one, each of which can be switched off. SolidAngle links area, distance and
 * geometric efficiency, and the mode says which of them follows from the other two.
 */
#include "nucdata/decay/gammadetector.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "platform/options.h"

using std::numbers::pi;

double SolidAngle(GammaDetector& d)
{
    // The limits are written back to the detector and keep the divisions below from meeting zero.
    d.area = std::max(d.area, 1e-10);
    d.distance = std::max(d.distance, 1e-10);
    d.geom_eff = std::clamp(d.geom_eff, 1e-10, 100.);
    // Half-angle of the cone that the face fills: a share G of the sphere is (1 - cos)/2. Nothing fills more than half.
    const double tangent = std::tan(std::acos(std::max(1 - d.geom_eff / 50, 1e-10)));
    switch (d.mode) {
    case 0: return d.area = pi * std::pow(d.distance * tangent, 2);
    case 1: return d.distance = std::sqrt(d.area / pi) / std::max(tangent, 1e-10);
    case 2: return d.geom_eff = 50 * (1 - std::cos(std::atan(std::sqrt(d.area / pi) / d.distance)));
    default: return d.geom_eff;
    }
}

double GetSolidAngleFraction(const GammaDetector& detector)
{
    if (detector.mode != 2) return detector.geom_eff;
    // SolidAngle changes its argument, so it works on a copy.
    GammaDetector copy = detector;
    return SolidAngle(copy);
}

double EnergyEfficiency(const GammaDetector& detector, double energy)
{
    if (energy < detector.threshold) return 0;
    const double* c = detector.coef;
    const double argument = energy - c[2] + c[3] * std::exp(-c[4] * energy);
    // Written as a negation so that NaN also ends here, before the logarithm.
    if (!(argument > 0)) return 0;
    return 100 * c[0] * std::exp(-c[1] * std::log(argument));
}

double GammaDetectorEfficiency(const GammaDetector& detector, double energy)
{
    // Shares of 50 and 20 percent give 100 x 0.5 x 0.2 = 10 percent.
    double efficiency = 100;
    if (detector.UseGeom) efficiency *= 0.01 * GetSolidAngleFraction(detector);
    if (detector.UseEnergy) efficiency *= 0.01 * EnergyEfficiency(detector, energy);
    return efficiency;
}
