#include "studies/identification/reconstruction.h"

#include "nucdata/element.h"

#include <algorithm>
#include <cmath>

static double StoppingNumber(double beta)
{
    return std::log(5930 * beta * beta / (1 - beta * beta)) / (beta * beta) - 1;
}

double ZCalibrationConstant(const Celement& nucleus, double beta, double loss_MeV)
{
    if (!(beta > 0 && beta < 1 && loss_MeV > 0)) return 0;
    return nucleus.GetZ() * std::sqrt(std::max(StoppingNumber(beta), 0.0) / loss_MeV);
}

double ZFromEnergyLoss(double beta, double loss_MeV, double constant)
{
    const double L = StoppingNumber(std::clamp(beta, 1e-5, 0.99999));
    return L > 0 ? constant * std::sqrt(std::max(loss_MeV, 1e-5) / L) : 0;
}

double CalcZWidth(const Celement& nucleus, double beta, double betaStep, double loss_MeV, double lossStep_MeV)
{
    const double constant = ZCalibrationConstant(nucleus, beta, loss_MeV);
    const auto shift = [&](int sign) {
        return std::abs(ZFromEnergyLoss(beta - sign * betaStep, loss_MeV + sign * lossStep_MeV, constant) -
                        nucleus.GetZ());
    };
    return (shift(1) + shift(-1)) / 2;
}

// A = E / (u (gamma - 1)) changes by -gamma (gamma + 1) dbeta/beta, and A/Q by -gamma^2 dbeta/beta; one error of the
// time moves both.
double CalcMassChargeWidth(double mass_u, double Q, int k, double beta, double energyError, double betaError)
{
    const double D = mass_u - k * Q, gamma = 1 / std::sqrt(1 - beta * beta);
    return std::hypot(D * energyError, (D * gamma * (gamma + 1) + k * Q * gamma * gamma) * betaError);
}
