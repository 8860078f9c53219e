#include "nucdata/kinematics.h"

#include "nucdata/element.h"

#include <algorithm>

namespace {

double WithSign(double value, double sign) { return sign < 0 ? -value : value; }

double AtLeastOne(double x) { return x < 1 ? 1 : x; }

double RestEnergy(double mass_u, double excitation_MeV) { return mass_u * MassUnit_MeV + excitation_MeV; }

}  // namespace

double GammaFromBeta(double beta)
{
    if (!(beta > 0)) return 1;
    const double x = (1 - beta) * (1 + beta);
    return std::sqrt(1 / (std::abs(x) < 1e-40 ? 1e-40 : x));
}

double EnergyFromBeta(double beta)
{
    return beta > 0 && beta < 1 ? EnergyFromGamma(GammaFromBeta(beta)) : 0;
}

double ExpSeries4(double x)
{
    return 1 + x * (1 + x / 2 * (1 + x / 3 * (1 + x / 4)));
}

double BrhoFromEnergySigned(double energy_MeVu, double mass_u, double charge)
{
    return WithSign(BrhoFromEnergy(std::abs(energy_MeVu), mass_u, charge), energy_MeVu);
}

double BetaFromBrho(double brho_Tm, double mass_u, double charge)
{
    return BetaFromEnergy(EnergyFromBrho(brho_Tm, mass_u, charge));
}

double BrhoFromBeta(double beta, double mass_u, double charge)
{
    return BrhoFromEnergy(EnergyFromBeta(beta), mass_u, charge);
}

double BrhoFromMomentum(double momentum_MeVc, double charge)
{
    return charge > 0 ? momentum_MeVc * BrhoConstant / (charge * MassUnit_MeV) : 0;
}

double MomentumFromBrho(double brho_Tm, double charge)
{
    return brho_Tm / BrhoConstant * charge * MassUnit_MeV;
}

double ErhoFromBeta(double beta, double mass_u, double charge)
{
    return mass_u * beta * beta * GammaFromBeta(beta) * ErhoConstant / AtLeastOne(charge);
}

double ErhoFromEnergy(double energy_MeVu, double mass_u, double charge)
{
    return ErhoFromBeta(BetaFromEnergy(energy_MeVu), mass_u, charge);
}

double ErhoFromEnergySigned(double energy_MeVu, double mass_u, double charge)
{
    return WithSign(ErhoFromEnergy(std::abs(energy_MeVu), mass_u, charge), energy_MeVu);
}

double BetaFromErho(double erho, double mass_u, double charge)
{
    // positive root of beta^4 / (1 - beta^2) = x^2 with x = beta^2 gamma
    const double x = erho / ErhoConstant * AtLeastOne(charge) / AtLeastOne(mass_u);
    const double r = x * x;
    return r > 0 ? std::sqrt(2 * r / (std::sqrt(r * r + 4 * r) + r)) : 0;
}

double EnergyFromErho(double erho, double mass_u, double charge)
{
    return EnergyFromBeta(BetaFromErho(erho, mass_u, charge));
}

double BrhoFromErho(double erho, double mass_u, double charge)
{
    return BrhoFromBeta(BetaFromErho(erho, mass_u, charge), mass_u, charge);
}

double ErhoFromBrho(double brho_Tm, double mass_u, double charge)
{
    return ErhoFromBeta(BetaFromBrho(brho_Tm, mass_u, charge), mass_u, charge);
}

double ErhoFromMomentum(double momentum_MeVc, double mass_u, double charge)
{
    return ErhoFromBrho(BrhoFromMomentum(momentum_MeVc, charge), mass_u, charge);
}

double MomentumFromErho(double erho, double mass_u, double charge)
{
    return MomentumFromBrho(BrhoFromErho(erho, mass_u, charge), charge);
}

double MomentumFromEnergy(const Celement& ion, double energy_MeVu, double excitation_MeV)
{
    if (energy_MeVu == 0) return 0;
    const double mass = ion.GetIonMassAtOwnQ();
    return mass * std::abs(energy_MeVu) > 1e-10 ? MomentumFromEnergyMass(mass, energy_MeVu, excitation_MeV) : 0;
}

double MomentumFromEnergyMass(double mass_u, double energy_MeVu, double excitation_MeV)
{
    const double kinetic = mass_u * std::abs(energy_MeVu);
    return WithSign(std::sqrt((2 * RestEnergy(mass_u, excitation_MeV) + kinetic) * kinetic), energy_MeVu);
}

double EnergyFromMomentum(const Celement& ion, double momentum_MeVc, double excitation_MeV)
{
    return momentum_MeVc == 0 ? 0 : EnergyFromMomentumMass(ion.GetIonMassAtOwnQ(), momentum_MeVc, excitation_MeV);
}

double EnergyFromMomentumMass(double mass_u, double momentum_MeVc, double excitation_MeV)
{
    if (momentum_MeVc == 0) return 0;
    const double rest = RestEnergy(mass_u, excitation_MeV);
    const double p2 = momentum_MeVc * momentum_MeVc;
    return WithSign(p2 / (std::sqrt(p2 + rest * rest) + rest) / mass_u, momentum_MeVc);
}

double MomentumFromBeta(const Celement& ion, double beta, double excitation_MeV)
{
    return beta == 0 ? 0 : beta * GammaFromBeta(std::abs(beta)) * RestEnergy(ion.GetIonMassAtOwnQ(), excitation_MeV);
}

double BetaFromMomentum(const Celement& ion, double momentum_MeVc, double excitation_MeV)
{
    return momentum_MeVc == 0
               ? 0
               : momentum_MeVc / std::hypot(momentum_MeVc, RestEnergy(ion.GetIonMassAtOwnQ(), excitation_MeV));
}

double RigidityFromEnergy(const Celement& ion, double energy_MeVu, double excitation_MeV)
{
    return MomentumFromEnergy(ion, energy_MeVu, excitation_MeV) / AtLeastOne(ion.GetQReal()) * 0.001;
}

double EnergyFromRigidity(const Celement& ion, double rigidity_GeVc, double excitation_MeV)
{
    return EnergyFromMomentum(ion, rigidity_GeVc * 1000 * AtLeastOne(ion.GetQReal()), excitation_MeV);
}

double AbsCosDeg(double angle_deg)
{
    return std::abs(std::cos(DegToRad(angle_deg)));
}

double AbsSecantDeg(double angle_deg)
{
    const double cosine = AbsCosDeg(angle_deg);
    return cosine == 0 ? 0 : 1 / cosine;
}

double AngleFromRatio(double a, double b)
{
    if (!(a > 0)) return 0;
    return a > b * (1 + 1e-6) ? -1 : RadToDeg(std::acos(std::min(a / b, 1.0)));    // equal ones may differ by rounding
}
