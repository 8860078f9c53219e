#include "nucdata/matter/chargeexchange.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>

#include "nucdata/matter/ionspeed.h"
#include "platform/novalue.h"

using std::atan, std::exp, std::log, std::sqrt;

constexpr double BohrRadius = 5.29177249e-9;  // cm
constexpr double ElectronMass_keV = 510.99891;

static double Sqr(double x) { return x * x; }

// Kinetic energy (keV) of an electron on a circular orbit around the charge z: also its binding energy.
static double Binding_keV(double z) { return ElectronMass_keV * (1 - sqrt(std::max(0., 1 - Sqr(FineStructure * z)))); }

// ---- capture ----

namespace
{
// One shell of the target seen by an ion of one energy.
class CaptureFromShell
{
public:
    CaptureFromShell(double c1, double c2, int n, double E)
    {
        constexpr double M = 931.49432;
        const double beta = sqrt(E * (E + 2 * M)) / (E + M), w = c2 / n;
        gamma = 1 + E / M;
        b = (gamma - 1) / (gamma + 1);
        v = beta / a;
        q1 = c1 / n;
        E1 = sqrt(std::max(0., 1 - a * a * q1 * q1)) / (a * a);
        t = gamma / (gamma + 1) * w / q1;
        u = w / v;
        constant = 256 * (gamma + 1) / (10 * v * v * gamma * gamma) * pi * BohrRadius * BohrRadius * 2 * pi * u /
                   -std::expm1(-2 * pi * u);
        magnetic = 5 * pi * sqrt(b) * a;
        B2 = b * (-1 + 0.3125 * b + 0.625 * t + u * u * (0.25 + 5 / 48. * b)) + 1 + u * u / 6;
    }

    double Into(double zp, int m) const
    {
        const double q2 = zp / m, E2 = sqrt(std::max(0., 1 - a * a * q2 * q2)) / (a * a);
        // s: momentum that the electron has to find in its orbit
        const double s = (E2 / gamma - E1) / v, r = u / q1 * s, S = q1 + q2;
        const double current = S * (1 - b / 2) / 18 - q1 * u * (1 - b / 2) / (8 * pi) - t * q2 / 18 + q2 * t * t / 28 -
                               (S - b * q2) * t / 28;
        const double x = q1 * q2 / (s * s + q1 * q1), x2 = x * x;
        // The phase of the eikonal and the repulsion exp(-pi u) belong together: each alone leaves the range of numbers
        // for slow ions.
        return (magnetic * current + B2 + r * (1.25 + 5 / 12. * r)) * constant * x2 * x2 * x *
               exp(u * (2 * atan(s / q1) - pi));
    }

private:
    static constexpr double a = FineStructure, pi = std::numbers::pi;
    double gamma, b, v, q1, E1, t, u, constant, magnetic, B2;
};
}  // namespace

double CaptureCrossSection(double c1, double zp, double c2, int n, int m, double E)
{
    return CaptureFromShell(c1, c2, n, E).Into(zp, m);
}

double CaptureShellSum(double c1, double zp, double c2, int nlo, int nhi, int mlo, int mhi, double E)
{
    double sum = 0;
    for (int n = nlo; n <= nhi; ++n) {
        const CaptureFromShell shell(c1, c2, n, E);
        for (int m = mlo; m <= mhi; ++m) sum += 2. * n * n * m * m * shell.Into(zp, m);
    }
    return sum;
}

// M. Stobbe, Ann. Phys. 7 (1930) 661
double RadiativeCaptureK(double Zp, double E)
{
    const double d = std::max(0., 1 - Sqr(FineStructure * Zp));
    const double bound_keV = (1 - sqrt(d)) * 510.9, free_keV = E * 1000 * 0.0005485463521667581;
    const double eta = sqrt(bound_keV / free_keV), eta2 = eta * eta;
    return 9.165e-21 * eta2 * Sqr(eta2 / (1 + eta2)) * exp(-4 * eta * atan(1 / eta)) /
           -std::expm1(-2 * std::numbers::pi * eta);
}

// Inner screening of the shells 1 to 4 of an atom.
constexpr double Screening[4] = {0.3, 4.15, 11.25, 27.85};

double QuasiFreeElectrons(int Zt, double E)
{
    const double beta = IonSpeed(E).beta;
    double count = Zt;
    for (int n = 1; n <= 4; ++n) {
        const double K = Binding_keV((Zt - Screening[n - 1]) / n);
        const double orbit = sqrt(K * (K + 2 * ElectronMass_keV)) / (K + ElectronMass_keV);
        if (orbit / beta <= 0.2) return count;
        count -= 2 * n * n;
        if (count <= 0) return 0;
    }
    return count;
}

double RadiativeCaptureTotal(double Zp, int Zt, double E)
{
    return 1.2002 * QuasiFreeElectrons(Zt, E) * RadiativeCaptureK(Zp, E);
}

// ---- loss ----

double LossFunctionTable(double u)
{
    constexpr int size = 23;
    constexpr int grid[size] = {10, 12, 14, 16, 18, 20, 24, 28, 32, 36, 40, 45,
                                50, 55, 60, 65, 70, 75, 80, 85, 90, 95, 100};
    // u = grid / 100, grid / 10, grid
    constexpr double table[3][size] = {
        {0.04118, 0.06292, 0.0876, 0.1142, 0.142,  0.1703, 0.2262, 0.2794, 0.3282, 0.3722, 0.4113, 0.4535,
         0.4888,  0.5182,  0.5422, 0.5617, 0.5773, 0.5895, 0.5988, 0.6058, 0.6107, 0.6138, 0.6154},
        {0.6154, 0.6112, 0.5965, 0.5767, 0.5549, 0.5325, 0.4908, 0.4526, 0.419,  0.3895, 0.3638, 0.3359,
         0.3119, 0.2912, 0.2731, 0.2572, 0.2431, 0.2305, 0.2193, 0.2091, 0.1998, 0.1914, 0.1837},
        {0.1837,  0.1585,  0.1396,  0.1249, 0.1132,  0.1035,  0.08869, 0.0777,  0.06923, 0.06251, 0.05704,
         0.05147, 0.04694, 0.04317, 0.04,   0.03728, 0.03492, 0.03286, 0.03104, 0.02942, 0.02797, 0.02666}};
    if (!(u > 0.1 && u <= 95)) return NoValue;
    const int part = u <= 1 ? 0 : u <= 10 ? 1 : 2;
    const double x = u * (part == 0 ? 100 : part == 1 ? 10 : 1);
    int i = 1;
    while (x > grid[i]) ++i;
    const double* T = table[part];
    return T[i - 1] + (x - grid[i - 1]) / (grid[i] - grid[i - 1]) * (T[i] - T[i - 1]);
}

double LossFunctionAsymptotic(double u)
{
    constexpr double end = 95;
    return (0.2834 * log(u / end) + end * 0.02666 + 1.6476 / 4 * (1 / end - 1 / u) +
            8.0519 / 32 * (1 / (end * end) - 1 / (u * u))) /
           u;
}

double ElectronLossCrossSection(double Zp, int Zt, double E)
{
    if (!(E > 0)) return NoValue;
    const IonSpeed v(E);
    const double A = BohrRadius * Zt / (Zp * Zp), x = std::min(FineStructure * Zp, 1.);
    // The table ends where the ion is three times slower than its electron: slower ions are taken as if they were
    // there.
    const double u = std::max(v.beta2 / Sqr(FineStructure * Zp), 0.101);
    const double I = u > 95 ? LossFunctionAsymptotic(u) : LossFunctionTable(u);
    // The logarithm of the denominator goes through 0 for slow, heavy ions, where the correction means nothing.
    const double relativistic = std::max(1., log(2 * v.beta2 / (1 - sqrt(1 - x * x))));
    return 4 * std::numbers::pi * A * A * I * (1 + (2 * log(v.gamma) - v.beta2) / relativistic);
}

// ---- ions with up to 27 electrons ----

TargetShells GetTargetShells(int Zt)
{
    TargetShells shells{};
    for (int i = 0; i < 4; ++i) shells.charge[i] = std::max(1., Zt - Screening[i]);
    int rest = Zt;
    for (int i = 0; i < 4 && rest > 0; ++i) {
        const int electrons = i == 3 ? rest : std::min(rest, 2 * (i + 1) * (i + 1));
        shells.electrons[i] = electrons;
        rest -= electrons;
        ++shells.count;
    }
    return shells;
}

// Occupation of the shells K, L, M by n electrons, and the charge that one more electron (capture) or one of them
// (loss) sees in shell m: J.C. Slater, Phys. Rev. 36 (1930) 57.
struct IonShells {
    explicit IonShells(int n) : occupied{std::min(n, 2), std::clamp(n - 2, 0, 8), std::max(n - 10, 0)} {}
    double Charge(int Z, int m, int others) const
    {
        double z = Z - (m == 1 ? 0.3 : 0.35) * others;
        if (m >= 2) z -= 0.85 * occupied[m - 2];
        if (m == 3) z -= occupied[0];
        return std::max(z, 1.);
    }
    int occupied[3];
};

ChargeExchangeRates GetChargeExchangeRates(int Zp, int Zt, double E, double rarest)
{
    ChargeExchangeRates rates{std::min(MaxTrackedElectrons + 1, Zp), {}, {}};
    const TargetShells target = GetTargetShells(Zt);
    std::array<CaptureFromShell, 4> from = {CaptureFromShell(target.charge[0], target.charge[0], 1, E),
                                            CaptureFromShell(target.charge[1], target.charge[1], 2, E),
                                            CaptureFromShell(target.charge[2], target.charge[2], 3, E),
                                            CaptureFromShell(target.charge[3], target.charge[3], 4, E)};
    const double quasiFree = QuasiFreeElectrons(Zt, E), Te = ElectronMass_keV * E / MassUnit_MeV;
    double fraction = 1, highest = 1;  // in equilibrium, relative to the bare ions
    for (int n = 0; n < rates.states; ++n) {
        const IonShells ion(n);
        for (int m = 1; m <= 3; ++m) {
            const int places = 2 * m * m, electrons = ion.occupied[m - 1];
            if (electrons < places) {
                const double z = ion.Charge(Zp, m, electrons), b = Binding_keV(z);
                double capture = 0;
                for (int i = 0; i < target.count; ++i) capture += target.electrons[i] * m * m * from[i].Into(z, m);
                // radiative; into the outer shells after H.A. Kramers, Philos. Mag. 46 (1923) 836
                capture += quasiFree * RadiativeCaptureK(z, E) * (Te + b) / (m * (m * m * Te + b));
                rates.capture[n] += capture * (1 - double(electrons) / places);
            }
            if (electrons > 0) {
                const double y = ion.Charge(Zp, m, electrons - 1) / m;
                const double byElectrons = std::max(0., 1 - Sqr(Binding_keV(y) / Te)) / Zt;
                rates.loss[n] += electrons * ElectronLossCrossSection(y, Zt, E) / Sqr(1 + Sqr(FineStructure * y / 2)) *
                                 (1 + byElectrons);
            }
        }
        if (n > 0) fraction *= rates.capture[n - 1] / rates.loss[n];
        highest = std::max(highest, fraction);
        if (fraction < rarest * highest) rates.states = n + 1;
    }
    return rates;
}

std::array<double, MaxTrackedElectrons + 1> GetEquilibriumFractions(const ChargeExchangeRates& rates)
{
    // As many ions of each charge capture an electron as lose it again.
    std::array<double, MaxTrackedElectrons + 1> F{};
    double highest = 0, sum = 0;
    for (int n = 1; n < rates.states; ++n) {
        F[n] = F[n - 1] + log(rates.capture[n - 1] / rates.loss[n]);
        highest = std::max(highest, F[n]);
    }
    for (int n = 0; n < rates.states; ++n) sum += F[n] = exp(F[n] - highest);
    for (int n = 0; n < rates.states; ++n) F[n] /= sum;
    return F;
}

// What is left of the difference to equilibrium falls by a factor 100 over this thickness, in mg/cm2.
static double EquilibriumThickness(const ChargeExchangeRates& rates, double atoms_mg)
{
    // The slowest decay is the second smallest eigenvalue of a symmetric tridiagonal matrix; the smallest is 0.
    double diagonal[MaxTrackedElectrons + 1], beside2[MaxTrackedElectrons + 1], high = 0;
    const int last = rates.states - 1;
    if (last < 1) return 0;
    for (int n = 0; n <= last; ++n) {
        diagonal[n] = (n < last ? rates.capture[n] : 0) + rates.loss[n];
        beside2[n] = n > 0 ? rates.capture[n - 1] * rates.loss[n] : 0;
        high = std::max(high, 2 * diagonal[n]);
    }
    // How many eigenvalues are below x: as many as the pivots of the matrix less x that are negative.
    const auto isAbove = [&](double x) {
        int below = 0;
        double pivot = 1;
        for (int n = 0; n <= last; ++n) {
            pivot = diagonal[n] - x - beside2[n] / pivot;
            if (pivot == 0) pivot = -1e-60;
            below += pivot < 0;
        }
        return below >= 2;
    };
    double low = high * 1e-16;
    while (high / low > 1 + 1e-6) {
        const double middle = sqrt(low * high);
        (isAbove(middle) ? high : low) = middle;
    }
    return 4.6 / (high * atoms_mg);
}

// The fractions after a layer: exp(A x) F with the matrix A of gains and losses. Fast processes come to equilibrium
// long before slow ones, so the exponential is taken as a sum of fractions with poles, good to 1e-7 for any thickness:
// M. Pusa, Nucl. Sci. Eng. 169 (2011) 155. Of ions that start at all depths alike it is the mean from 0 to x: integrated,
// each fraction is divided by its pole, and the constant is gone.
static void CarryThroughLayer(double* F, const ChargeExchangeRates& rates, double atoms_cm2, bool fromAllDepths)
{
    using Complex = std::complex<double>;
    struct Pole {
        double re, im, residueRe, residueIm;
    };
    constexpr double constant = 1.84626347998354940e-14;
    constexpr Pole poles[7] = {
        {-8.8977731864688888199, 16.630982619902085304, -7.154288039280710541e-05, 1.436104303937956513e-4},
        {-3.7032750494234480603, 13.656371871483268171, 0.009439025336400879568, -0.01718479195071830057},
        {-0.2087586382501301251, 10.991260561901260913, -0.3763600388420192955, 0.3351834703796321424},
        {3.9933697105785685194, 6.0048316422350373178, -23.49823209073370833, -5.808359129823752021},
        {5.0893450605806245066, 3.5888240290270065102, 46.93327448884862463, 45.64364976918891159},
        {5.6231425727459771248, 1.1940690463439669766, -27.87516194033776529, -102.1473399905422923},
        {2.2697838292311127097, 8.4617379730402214019, 4.807112098692166491, -1.320979383938395424}};

    const int count = rates.states;
    double up[MaxTrackedElectrons + 1] = {}, down[MaxTrackedElectrons + 1] = {}, result[MaxTrackedElectrons + 1];
    for (int n = 0; n < count; ++n) {
        up[n] = n < count - 1 ? rates.capture[n] * atoms_cm2 : 0;
        down[n] = rates.loss[n] * atoms_cm2;
        result[n] = fromAllDepths ? 0 : constant * F[n];
    }
    for (const Pole& pole : poles) {
        // (A x - pole) y = F, a tridiagonal system
        const Complex theta(pole.re, pole.im), ofLayer(pole.residueRe, pole.residueIm);
        const Complex residue = fromAllDepths ? ofLayer / theta : ofLayer;
        Complex factor[MaxTrackedElectrons + 1], y[MaxTrackedElectrons + 1];
        for (int n = 0; n < count; ++n) {
            Complex pivot = -(up[n] + down[n]) - theta;
            Complex right = F[n];
            if (n > 0) {
                pivot -= up[n - 1] * factor[n - 1];
                right -= up[n - 1] * y[n - 1];
            }
            const Complex inverse = std::conj(pivot) / std::norm(pivot);
            factor[n] = n < count - 1 ? down[n + 1] * inverse : 0;
            y[n] = right * inverse;
        }
        for (int n = count - 2; n >= 0; --n) y[n] -= factor[n] * y[n + 1];
        for (int n = 0; n < count; ++n) result[n] += 2 * (residue.real() * y[n].real() - residue.imag() * y[n].imag());
    }
    double sum = 0;
    for (int n = 0; n < count; ++n) sum += result[n] = std::max(result[n], 0.);
    for (int n = 0; n < count; ++n) F[n] = result[n] / sum;
}

int GlobalExtern(double* F, double* out, int, double, double Z, double Mt, double Zt, double t, double E, int flag,
                 int mode)
{
    if (!(Z >= 1 && Zt >= 1 && E > 0)) return -1;
    const ChargeExchangeRates rates = GetChargeExchangeRates(int(Z), int(Zt), E);
    const double atoms_mg = 6.02214e20 / Mt;
    if (flag == 777 && mode != 3) {
        double sum = 0;
        for (int n = 0; n < rates.states; ++n) sum += F[n];
        if (!(sum > 0)) F[0] = sum = 1;  // nothing known: bare ions, as behind a stripper
        for (int n = 0; n < rates.states; ++n) F[n] /= sum;
        if (t > 0) CarryThroughLayer(F, rates, atoms_mg * t, mode == 2);
    } else {
        const auto equilibrium = GetEquilibriumFractions(rates);
        std::copy_n(equilibrium.begin(), rates.states, F);
    }
    double mean = 0, variance = 0;
    for (int n = 0; n < rates.states; ++n) mean += n * F[n];
    for (int n = 0; n < rates.states; ++n) variance += Sqr(n - mean) * F[n];
    out[0] = Z - mean;
    out[1] = Z - (std::max_element(F, F + rates.states) - F);
    out[2] = EquilibriumThickness(rates, atoms_mg);
    out[3] = sqrt(variance);
    return 1;
}
