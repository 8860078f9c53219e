/*
 * Computes binding energies of nuclei from a liquid-drop formula with three sets of constants.
 * Volume, surface, Coulomb, asymmetry and pairing terms give a smooth energy; with set 2 a
 * correction for closed shells and light nuclei can be added. That correction is taken from a list
 * of light nuclei or, for a nucleus not listed there, summed over bumps around closed shells. An
 * unusable mass number or set gives NoValue.
 */
#include "nucdata/tables/mass.h"

#include "platform/novalue.h"

#include <cmath>

namespace {

struct Parameters {
    double volume, surface, coulomb, asymmetry, pairing, pairingPower;
    double volumeIsospin, surfaceIsospin, chargeExchange;
};

// Only set 0 has a separate asymmetry term; the two others put the neutron excess into the volume
// and surface terms.
constexpr Parameters Sets[] = {
    {15.3173384, 16.23251773, 0.689234335, 22.47682123, 11.55749385, -0.5, 0, 0, 0},
    {15.6075573, 18.43413034, 0.712777237, 0, 4.935586287, -0.322569688, 1.72706844, 1.472078384, 1.292565471},
    {15.70545727, 19.20416576, 0.718894463, 0, 4.399640665, -0.287609009, 1.760863329, 1.67678441, 1.646066623},
};

struct LightNucleus {
    int Z, N;
    double correction;
};

constexpr LightNucleus LightNuclei[] = {
    {1, 0, -1.975}, {1, 1, 4.65},  {1, 2, 3.037}, {2, 1, 2.123}, {1, 3, 1.534}, {1, 4, 0.28},  {4, 1, -5.782},
    {1, 5, 4.178},  {1, 6, 5.705}, {2, 5, 3.646}, {2, 6, 3.886}, {4, 4, 7.712}, {2, 7, 6.352}, {2, 8, 6.582},
};

// Nuclei near a closed shell are more bound than a drop.
struct Bump {
    double Z0, N0, amplitude, width, cut, scaleN;
};

constexpr Bump Bumps[] = {
    {108, 154, 3.29, 10.85, 13.11, 0.879}, {82, 126, 12.21, 7.48, 24.038, 0.879}, {50, 82, 13.12, 8.25, 21.274, 0.879},
    {28, 50, 6.24, 9.3, 16.284, 0.879},    {20, 28, 2.13, 6.89, 12.162, 0.879},   {82, 82, 17.97, 9.37, 20.915, 0.939},
    {50, 50, 12.27, 8.91, 21.866, 0.939},  {28, 28, 7.33, 6.65, 16.79, 0.939},    {20, 20, 5.4, 2.02, 3.332, 0.939},
    {16, 16, 5.14, 2.71, 6.909, 0.939},    {14, 14, 4.74, 7.21, 18.955, 0.326},   {8, 8, 10.56, 2.86, 3.408, 1.001},
    {6, 6, 10.75, 2.9, 3.547, 0.958},      {2, 2, 11.38, 1.31, 7.071, 1.066},
};

double ShellCorrection(double Z, double N)
{
    for (const LightNucleus& light : LightNuclei) {
        if (Z == light.Z && N == light.N) return light.correction;
    }
    double sum = 0;
    for (const Bump& b : Bumps) sum += ShellBump(Z, N, b.Z0, b.N0, b.amplitude, b.width, b.cut, b.scaleN);
    return sum;
}

}  // namespace

double ShellBump(double Z, double N, double Z0, double N0, double amplitude, double width, double cut, double scaleN)
{
    // s is the distance from the centre in widths. Subtracting the value at the cut lets the bump
    // reach zero there without a jump: at Z = 82, N = 126, r is 3.21 and the peak 12.21 * (1 -
    // 0.088) = 11.1 MeV.
    const double s = (std::abs(Z - Z0) + std::abs(N - N0) / scaleN) / width;
    const double r = cut / width;
    return s < r ? amplitude * (1 / (1 + s * s) - 1 / (1 + r * r)) : 0;
}

double LiquidDropBindingEnergy(double A, double Z, int set, bool corrections)
{
    if (set == -1) set = Masses().GetMassFormula();
    // Written as !(A > 0) so that a NaN is turned away too.
    if (!(A > 0) || set < 0 || set > 2) return NoValue;

    const Parameters& p = Sets[set];
    const double N = A - Z;
    const double I2 = (N - Z) * (N - Z) / (A * A);
    const double A13 = std::cbrt(A);
    double energy = p.volume * A * (1 - p.volumeIsospin * I2) - p.surface * A13 * A13 * (1 - p.surfaceIsospin * I2) -
                    p.coulomb * Z * Z / A13 + p.chargeExchange * Z * Z / A - p.asymmetry * A * I2;

    const bool oddZ = static_cast<int>(Z) % 2 != 0;
    const bool oddN = static_cast<int>(N) % 2 != 0;
    // Even Z with even N gains the pairing energy, odd with odd loses it, and an odd mass number
    // gets nothing.
    if (oddZ == oddN) energy += (oddZ ? -1 : 1) * p.pairing * std::pow(A, p.pairingPower);

    return set == 2 && corrections ? energy + ShellCorrection(Z, N) : energy;
}

double LiquidDropBindingEnergyOf(const Celement& nucleus, int set, bool corrections)
{
    return LiquidDropBindingEnergy(nucleus.GetADouble(), nucleus.GetZReal(), set, corrections);
}

double GetMassFormulaCorrection(const Celement& nucleus)
{
    // More binding means less mass, hence the sign turned round.
    return nucleus.GetA() > 0 ? -ShellCorrection(nucleus.GetZReal(), nucleus.GetNDouble()) : 0;
}
