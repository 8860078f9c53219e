/*
 * Computes the relativistic speed terms and their logarithms once per energy; E must be above
 * zero.
 */
#pragma once

#include "nucdata/constants.h"
#include "nucdata/kinematics.h"

#include <cmath>

constexpr double ElectronMass_eV = 510998.91;

// Everything the stopping formulas ask of the energy (MeV/u) alone.
struct IonSpeed {
    explicit IonSpeed(double E) : E(E), lnE(std::log(E))
    {
        const double t = E / MassUnit_MeV;
        gamma = 1 + t;
        // This is gamma^2 - 1 without cancellation at low energy: t = 1 gives 3, so beta2 = 3/4.
        betaGamma2 = t * (2 + t);
        beta2 = betaGamma2 / (gamma * gamma);
        beta = std::sqrt(beta2);
        lnBetaGamma2 = std::log(betaGamma2);
        lnBeta2 = std::log(beta2);
    }
    double E, lnE, gamma, beta, beta2, betaGamma2, lnBetaGamma2, lnBeta2;
};
