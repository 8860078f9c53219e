/*
 * Turns opening angles into solid angles and back through cosines, not through a small-angle
 * formula.
 */
#include "beamline/optics/solidangle.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using std::numbers::pi;

double SolidAngleEllipse(double a_mrad, double b_mrad)
{
    const double a = std::clamp(0.001 * a_mrad, 0., pi), b = std::clamp(0.001 * b_mrad, 0., pi);
    // With a equal to b this is the formula of the cone, and at pi it reaches the full sphere.
    return 2 * pi * std::sqrt((1 - std::cos(a)) * (1 - std::cos(b))) * 1000;
}

double SolidAngleRect(double theta0, double dTheta, double dPhi)
{
    return 2 * dPhi * std::abs(std::cos(theta0 + dTheta) - std::cos(theta0 - dTheta)) * 1000;
}

double SolidAngleCone(double theta) { return (1 - std::cos(theta)) * 2 * pi * 1000; }

double ConeAngleFromSolidAngle(double omega_msr)
{
    return std::acos(std::clamp(1 - omega_msr * 0.001 / (2 * pi), -1., 1.));
}
