#pragma once

#include "nucdata/constants.h"
#include "nucdata/kinematics.h"

#include <cmath>

// Tangent of an angle in mrad, and back. Nearly all rays are close to the axis, where the series are exact to 1e-11.
inline double SlopeOfAngle(double angle_mrad)
{
    const double a = 0.001 * angle_mrad, a2 = a * a;
    return a2 < 0.01 ? a * (1 + a2 * (1 / 3. + a2 * (2 / 15. + a2 * (17 / 315. + a2 * (62 / 2835.))))) : std::tan(a);
}

inline double AngleOfSlope(double slope)
{
    const double t2 = slope * slope;
    return 1000 *
           (t2 < 0.01 ? slope * (1 - t2 * (1 / 3. - t2 * (1 / 5. - t2 * (1 / 7. - t2 * (1 / 9.))))) : std::atan(slope));
}

// The direction of a ray that flies forward: dx/dz and dy/dz.
struct Slopes {
    double x, y;

    double Secant() const    // path per length along the axis
    {
        const double s = x * x + y * y;
        return s < 1e-3 ? 1 + s * (0.5 - 0.125 * s) : std::sqrt(1 + s);
    }

    // The same as Turn for a small deflection. Within 30 mrad of the axis its size is off by a thousandth at most.
    bool Scatter(double across1_rad, double across2_rad)
    {
        if (x * x + y * y > 1e-3) return Turn(across1_rad, across2_rad, 1);
        x += across1_rad;
        y += across2_rad;
        return true;
    }

    // To the direction with these components across the present one and along it. False when that leads backwards.
    bool Turn(double across1, double across2, double along)
    {
        const double flat2 = 1 + x * x, flat = std::sqrt(flat2), secant = std::sqrt(flat2 + y * y);
        const double u = across1 * secant, w = along * flat;
        const double forward = w - u * x - across2 * y;
        if (!(forward > 1e-9)) return false;
        const double scale = 1 / forward;
        *this = {(w * x + u - across2 * x * y) * scale, (w * y + across2 * flat2) * scale};
        return true;
    }
};

// One ion on its way.
struct Ray {
    double x_mm = 0, a_mrad = 0, y_mm = 0, b_mrad = 0;
    double energy_MeVu = 0, betaGamma = 0, beta = 0;    // set them together
    double time_ns = 0, length_m = 0;                   // since the target
    double loss_MeV = 0, range_mm = 0;                  // in the present block
    double freePaths = 1e300;                           // mean free paths that it flies before it reacts
    double life_ns = 1e300;                             // of its own clock, until it decays
    int charge = 0;

    void SetEnergy(double value_MeVu)
    {
        energy_MeVu = value_MeVu > 0 ? value_MeVu : 0;
        const double kinetic = energy_MeVu * InverseMassUnit;
        betaGamma = std::sqrt(kinetic * (kinetic + 2));
        beta = betaGamma / (kinetic + 1);
    }
    void SetBetaGamma(double value)
    {
        betaGamma = value > 0 ? value : 0;
        const double gamma = std::sqrt(1 + betaGamma * betaGamma);
        energy_MeVu = betaGamma * betaGamma / (gamma + 1) * MassUnit_MeV;
        beta = betaGamma / gamma;
    }
    Slopes GetSlopes() const { return {SlopeOfAngle(a_mrad), SlopeOfAngle(b_mrad)}; }
    void SetSlopes(Slopes slopes) { a_mrad = AngleOfSlope(slopes.x), b_mrad = AngleOfSlope(slopes.y); }

    // Turns it by the polar angle; (across1, across2) is a unit vector that gives the azimuth. False: now backwards.
    bool DeflectBy(double theta_rad, double across1, double across2)
    {
        const bool small = theta_rad < 0.1;
        const double sine = small ? SlopeOfAngle(1000 * theta_rad) : std::sin(theta_rad);
        Slopes slopes = GetSlopes();
        if (!slopes.Turn(sine * across1, sine * across2, small ? 1 : std::cos(theta_rad))) return false;
        SetSlopes(slopes);
        return true;
    }
    bool DeflectBy(double theta_rad, double azimuth_rad)
    {
        return DeflectBy(theta_rad, std::cos(azimuth_rad), std::sin(azimuth_rad));
    }
};
