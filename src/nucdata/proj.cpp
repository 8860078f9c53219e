/*
 * Holds the program's one projectile and converts its intensity between electrical current,
 * particle current, ion rate and beam power. The value is stored with the unit it was given in,
 * and conversions start from that pair, so a later change of charge, mass or energy alters the
 * other units but not the given one. The texts and the source voltage are worked out anew on each
 * call.
 */
#include "nucdata/proj.h"

#include "platform/text.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double IonsPerSecond_pnA = 6.25e9;
constexpr double JoulePerMeV = 1.6e-13;

}  // namespace

Cproj& Projectile()
{
    static Cproj projectile;
    return projectile;
}

Cproj::Cproj(int Z, int N, int Q, double energy_MeVu, double intensity, IntensityUnit unit)
    : Celement(Z, N, Q), energy_MeVu(energy_MeVu), intensity(intensity), intensityUnit(unit)
{
}

void Cproj::SetIntensity(double value, IntensityUnit unit)
{
    intensity = value;
    intensityUnit = unit;
}

double Cproj::GetIntensity(IntensityUnit unit) const
{
    if (unit == intensityUnit) return intensity;

    // A charge below 1 counts as fully stripped, and at least as 1, so the division for enA cannot
    // meet zero.
    const double charge = GetQ() < 1 ? std::max(GetZ(), 1) : GetQ();
    // The floor does the same for the division by energy when mass or energy is 0.
    const double energy_kJ = std::max(std::abs(GetA() * energy_MeVu * JoulePerMeV * 0.001), 1e-90);    // of one ion
    double rate_pps = 0;
    // Both steps go through ions per second: 40 enA of a 20+ ion are 2 pnA, hence 1.25e10 pps.
    switch (intensityUnit) {
        case IntensityUnit::enA: rate_pps = intensity / charge * IonsPerSecond_pnA; break;
        case IntensityUnit::pnA: rate_pps = intensity * IonsPerSecond_pnA; break;
        case IntensityUnit::pps: rate_pps = intensity; break;
        case IntensityUnit::kW: rate_pps = intensity / energy_kJ; break;
    }
    switch (unit) {
        case IntensityUnit::enA: return rate_pps / IonsPerSecond_pnA * charge;
        case IntensityUnit::pnA: return rate_pps / IonsPerSecond_pnA;
        case IntensityUnit::pps: return rate_pps;
        case IntensityUnit::kW: return rate_pps * energy_kJ;
    }
    return 0;
}

std::string Cproj::GetIntensityText() const
{
    // Indexed by the value of IntensityUnit, so the order must follow that enumeration.
    static const char* const names[] = {" enA", " pnA", " pps", " kW"};
    const bool rate = intensityUnit == IntensityUnit::pps;
    return TidyNumberText(rate ? Format("%.4e", intensity) : Format("%.4g", intensity)) +
           names[static_cast<int>(intensityUnit)];
}

std::string Cproj::GetTitle(int style) const
{
    return GetName(style == 1 ? 0 : 10) + " (" + TidyNumberText(Format("%.2f", energy_MeVu)) + " MeV/u)";
}

double Cproj::GetSourceVoltage() const
{
    // The factor 1000 turns MeV into keV, and keV per unit charge is kV; a neutral atom counts as
    // charge 1.
    return GetIonMassAtOwnQ() * energy_MeVu * 1000 / std::max(GetQReal(), 1.0);
}
