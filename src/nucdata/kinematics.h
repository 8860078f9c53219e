#pragma once

#include <cmath>

// Relativistic kinematics of ions. Energies are kinetic energies per mass unit (MeV/u), masses in u, charges in
// elementary charges; a neutral atom counts as singly charged in the rigidities. Questions without an answer give 0.

class Celement;

constexpr double MassUnit_MeV = 931.494061;
constexpr double InverseMassUnit = 1 / MassUnit_MeV;
constexpr double BrhoConstant = 3.107129578;        // Tm: rigidity of 1 u with charge 1 at beta gamma = 1
constexpr double InverseBrhoConstant = 1 / BrhoConstant;
constexpr double ErhoConstant = 932764000;          // J/C

inline double GammaFromEnergy(double energy_MeVu)
{
    return energy_MeVu > 0 ? 1 + energy_MeVu * InverseMassUnit : 1;
}

inline double EnergyFromGamma(double gamma) { return (gamma - 1) * MassUnit_MeV; }

inline double BetaFromEnergy(double energy_MeVu)
{
    // beta^2 = (gamma - 1)(gamma + 1) / gamma^2 keeps all digits of slow ions
    if (!(energy_MeVu > 0)) return 0;
    const double kinetic = energy_MeVu * InverseMassUnit;
    return std::sqrt(kinetic * (kinetic + 2)) / (kinetic + 1);
}

double GammaFromBeta(double beta);
double EnergyFromBeta(double beta);                 // 0 unless 0 < beta < 1
double ExpSeries4(double x);                        // exp(x) to the fourth power of x

// Magnetic rigidity (Tm). "Signed" carries the sign of the energy, with which callers mark a direction.
inline double BrhoFromEnergy(double energy_MeVu, double mass_u, double charge)
{
    if (!(energy_MeVu > 0)) return 0;
    const double kinetic = energy_MeVu * InverseMassUnit;
    return std::sqrt(kinetic * (kinetic + 2)) * BrhoConstant * mass_u / (charge < 1 ? 1 : charge);
}

double BrhoFromEnergySigned(double energy_MeVu, double mass_u, double charge);

inline double EnergyFromBrho(double brho_Tm, double mass_u, double charge)
{
    // gamma - 1 without the difference of two nearly equal numbers
    const double x = brho_Tm * InverseBrhoConstant * (charge < 1 ? 1 : charge) / mass_u;    // beta gamma
    return x * x / (std::sqrt(x * x + 1) + 1) * MassUnit_MeV;
}

double BetaFromBrho(double brho_Tm, double mass_u, double charge);
double BrhoFromBeta(double beta, double mass_u, double charge);
double BrhoFromMomentum(double momentum_MeVc, double charge);    // 0 for a charge that is not positive
double MomentumFromBrho(double brho_Tm, double charge);          // MeV/c

// Electric rigidity (J/C, that is V).
double ErhoFromBeta(double beta, double mass_u, double charge);
double ErhoFromEnergy(double energy_MeVu, double mass_u, double charge);
double ErhoFromEnergySigned(double energy_MeVu, double mass_u, double charge);
double BetaFromErho(double erho, double mass_u, double charge);
double EnergyFromErho(double erho, double mass_u, double charge);
double BrhoFromErho(double erho, double mass_u, double charge);
double ErhoFromBrho(double brho_Tm, double mass_u, double charge);
double ErhoFromMomentum(double momentum_MeVc, double mass_u, double charge);
double MomentumFromErho(double erho, double mass_u, double charge);

// Momentum of an ion (MeV/c), with the sign of the energy or velocity given. The mass is that of the ion at its own
// charge or the one given; an excitation energy (MeV) makes it heavier.
double MomentumFromEnergy(const Celement& ion, double energy_MeVu, double excitation_MeV = 0);
double MomentumFromEnergyMass(double mass_u, double energy_MeVu, double excitation_MeV = 0);
double EnergyFromMomentum(const Celement& ion, double momentum_MeVc, double excitation_MeV = 0);
double EnergyFromMomentumMass(double mass_u, double momentum_MeVc, double excitation_MeV = 0);
double MomentumFromBeta(const Celement& ion, double beta, double excitation_MeV = 0);
double BetaFromMomentum(const Celement& ion, double momentum_MeVc, double excitation_MeV = 0);

// Momentum per charge (GeV/c).
double RigidityFromEnergy(const Celement& ion, double energy_MeVu, double excitation_MeV = 0);
double EnergyFromRigidity(const Celement& ion, double rigidity_GeVc, double excitation_MeV = 0);

constexpr double DegToRad(double angle) { return angle * 0.017453292519943295; }
constexpr double RadToDeg(double angle) { return angle * 57.29577951308232; }
constexpr double DegToMrad(double angle) { return angle * 17.453292519943297; }
constexpr double MradToDeg(double angle) { return angle * 0.05729577951308232; }
constexpr long double DegToRadL(long double angle) { return angle * 0.017453292519943295769L; }
constexpr long double RadToDegL(long double angle) { return angle * 57.295779513082320877L; }
constexpr long double DegToMradL(long double angle) { return angle * 17.453292519943295769L; }
constexpr long double MradToDegL(long double angle) { return angle * 0.057295779513082320877L; }

double AbsCosDeg(double angle_deg);
double AbsSecantDeg(double angle_deg);              // length of the path through a layer tilted by the angle
double AngleFromRatio(double a, double b);          // acos(a/b) in degrees; -1 when a > b
