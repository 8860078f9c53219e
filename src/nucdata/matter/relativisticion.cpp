#include "nucdata/matter/relativisticion.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <complex>
#include <numbers>

#include "nucdata/matter/ionspeed.h"
#include "nucdata/matter/stoppinglibrary.h"

using std::numbers::pi;
using Phase = std::complex<double>;  // of length 1

// arg Gamma(x + iy) for x > 0, by the series of Stirling. A multiple of 2 pi may be missing.
static double ArgGamma(double x, double y)
{
    // The series needs a large number: Gamma(z) = Gamma(z + 1) / z takes it there.
    Phase product = 1;
    for (; x * x + y * y < 36; x += 1) product *= Phase(x, y);
    const double r2 = x * x + y * y, log = std::log(r2) / 2, angle = std::atan2(y, x);
    const Phase u(x / r2, -y / r2), u2 = u * u;
    const Phase series = u * (1 / 12. - u2 * (1 / 360. - u2 * (1 / 1260. - u2 / 1680.)));
    return (x - 0.5) * angle + y * (log - 1) + series.imag() - (product == 1. ? 0 : std::arg(product));
}

// Twice the phase shifts D(k) and D(-k), as points on the unit circle.
struct PhasePair {
    Phase plus = 1, minus = 1;
};
static PhasePair DiracPhases(int k, double a, double h, double gamma)
{
    const double S = std::sqrt(k * k - a * a);
    // exp(2iD) = (k - ih/gamma) / (S - ih) / |...| exp(-2i arg Gamma(S + 1 + ih) + i pi (l - S)), l = k or |k| - 1
    const double angle = -2 * ArgGamma(S + 1, h) - pi * (S - k), b = h / gamma;
    const Phase common =
        Phase(std::cos(angle), std::sin(angle)) * Phase(S, h) / std::sqrt((S * S + h * h) * (k * k + b * b));
    return {common * Phase(k, -b), common * Phase(k, b)};
}

// sin^2 of half the angle between two points of the unit circle
static double SinSquared(Phase p, Phase q) { return std::norm(p - q) / 4; }

static CloseCollisions SumPartialWaves(int Z, double E)
{
    const IonSpeed v(E);
    const double a = FineStructure * std::min(Z, 136), h = a / v.beta;
    const int count = 60 + int(20 * h);

    double stopping = v.beta2 / 2, straggling = 0, lastStopping = 0, lastStraggling = 0;
    // P(k) = exp(2iD(k)) for |k| = l, l + 1, l + 2; F and G combine those of l and l + 1.
    PhasePair before, here = DiracPhases(1, a, h, v.gamma), next;
    Phase Fbefore = 0, Gbefore = 0, F = here.minus, G = 0;  // l = 0
    for (int l = 0; l <= count; ++l) {
        next = DiracPhases(l + 2, a, h, v.gamma);
        // stopping: term k = l + 1
        const double k = l + 1;
        double term = k / (h * h) * (k + 1) / (2 * k + 1) * SinSquared(here.minus, next.minus) +
                      k / ((4 * k * k - 1) * (v.gamma * v.gamma * k * k + h * h)) - 1 / k;
        if (l > 0) term += k / (h * h) * (k - 1) / (2 * k - 1) * SinSquared(here.plus, before.plus);
        if (l < count) stopping += lastStopping = term;
        // straggling: term l
        const Phase Fnext = (l + 2.) * next.minus + (l + 1.) * here.plus, Gnext = next.minus - here.plus;
        const Phase f = F - l / (2. * l - 1) * Fbefore - (l + 1) / (2. * l + 3) * Fnext;
        const Phase g = G - (l - 1) / (2. * l - 1) * Gbefore - (l + 2) / (2. * l + 3) * Gnext;
        straggling += lastStraggling = (std::norm(f) + l * (l + 1.) * std::norm(g)) / (2 * l + 1);
        before = here, here = next;
        Fbefore = F, F = Fnext, Gbefore = G, G = Gnext;
    }
    // The terms fall with the third power: what is left out is half as many terms of the last size.
    stopping += count / 2. * lastStopping;
    straggling += count / 2. * lastStraggling;
    return {stopping, straggling / (4 * h * h)};
}

// An electron no longer sees a point charge when its wave is as short as the nucleus is wide.
static double FiniteNucleus(int Z, double E, double stoppingAtGamma501)
{
    const double x = std::sqrt(IonSpeed(E).betaGamma2) * 1.2 * std::cbrt(GetRangeBinMass(Z)) / 386.159;
    const double x0 = std::exp(0.52 - stoppingAtGamma501);
    return std::log1p(x * x / (x0 * x0)) / 2;
}

CloseCollisions GetCloseCollisions(int Z, double lnE)
{
    // 41 energies from 1 to 50000 MeV/u, equidistant in their logarithms.
    constexpr int intervals = 40;
    static const double step = std::log(50000.) / intervals;
    struct Ion {
        bool known = false;
        std::array<CloseCollisions, intervals + 1> values;
    };
    static std::array<Ion, 201> ions;

    Z = std::clamp(Z, 1, 200);
    Ion& ion = ions[Z];
    if (!ion.known) {
        const double high = SumPartialWaves(Z, 500 * MassUnit_MeV).stopping;
        for (int i = 0; i <= intervals; ++i) {
            const double E = std::exp(i * step);
            ion.values[i] = SumPartialWaves(Z, E);
            if (E > 5000) ion.values[i].stopping -= FiniteNucleus(Z, E, high);
        }
        ion.known = true;
    }
    const double x = std::max(lnE, 0.) / step;
    const int i = int(std::min(intervals - 1., x));
    const CloseCollisions &low = ion.values[i], &up = ion.values[i + 1];
    return {low.stopping + (x - i) * (up.stopping - low.stopping),
            low.straggling + (x - i) * (up.straggling - low.straggling)};
}
