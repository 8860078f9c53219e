#include "nucdata/matter/lossvariance.h"

#include <algorithm>
#include <cmath>

#include "nucdata/matter/chargeexchange.h"
#include "nucdata/matter/ionstopping.h"

using std::exp, std::log, std::pow, std::sqrt;

constexpr double SlowEnd = 30, FastFrom = 70, Highest = 50000;  // MeV/u
static const double GridStart = pow(FastFrom, -0.25);
static const double GridWidth = pow(Highest, -0.25) - GridStart;

// An ion loses energy faster while it has fewer electrons: A. Naermann, P. Sigmund, Phys. Rev. A 49 (1994) 4709, for
// any number of charge states. The faster the charges change, the better this averages out.
static double FastExchange(int Zp, int Zt, double E)
{
    const ChargeExchangeRates rates = GetChargeExchangeRates(std::min(Zp, 96), Zt, E, 1e-12);
    const auto F = GetEquilibriumFractions(rates);
    double charge2[MaxTrackedElectrons + 1], mean = 0;
    for (int n = 0; n < rates.states; ++n) {
        charge2[n] = (1 - double(n) / Zp) * (1 - double(n) / Zp);
        mean += F[n] * charge2[n];
    }
    // Imbalance of the states up to n; above the most abundant state from the other end, which rounds better.
    const int top = std::max_element(F.begin(), F.begin() + rates.states) - F.begin();
    double sum = 0, below = 0, above = 0;
    const auto add = [&](int n, double imbalance) {
        if (F[n] >= 1e-12) sum += imbalance * imbalance / (F[n] * rates.capture[n]);
    };
    for (int n = 0; n < top; ++n) add(n, below += F[n] * (charge2[n] - mean));
    for (int n = rates.states - 2; n >= top; --n) add(n, above -= F[n + 1] * (charge2[n + 1] - mean));

    const IonSpeed v(E);
    const double stopping =
        PerAtom *
        GetIonStopping(Zp, Zt, false).Bare(GetElementStopping(Zt, false).At(v), GetCloseCollisions(Zp, v.lnE).stopping);
    return 2 * stopping * stopping * sum / 6.02214e20;
}

LossVariance::LossVariance(int Zp, int Zt) : Zp(Zp)
{
    bohr = 1.56915e-4 * Zp * Zp * Zt;  // N. Bohr, Mat. Fys. Medd. 18 (1948) no. 8
    velocity2 = FineStructure * FineStructure * Zt;
    if (Zp <= 2) return;
    slowEnergy = Zp * sqrt(Zp * Zt);
    slowHeight = bohr * 0.01273 * std::cbrt(Zp) * Zp / std::cbrt(Zt);
    const double least = 1e-6 * bohr;
    lnSlowEnd = log(std::max(least, SlowExchange(SlowEnd)));
    for (int i = 0; i <= intervals; ++i)
        lnExchange[i] = log(std::max(least, FastExchange(Zp, Zt, pow(GridStart + GridWidth * i / intervals, -4))));
}

// Slow ions in solids, fitted to measurements: Q. Yang, D.J. O'Connor, Z. Wang, Nucl. Instrum. Methods B61 (1991) 149.
double LossVariance::SlowExchange(double E) const
{
    const double e = E / slowEnergy, g = 0.3951 * -std::expm1(-3.812 * e), d = e - 0.03458;
    return slowHeight * g / (d * d + g * g);
}

double LossVariance::LnExchange(const IonSpeed& v) const
{
    static const double slowEnd = log(SlowEnd), fastFrom = log(FastFrom);
    if (v.E < FastFrom) return lnSlowEnd + (v.lnE - slowEnd) / (fastFrom - slowEnd) * (lnExchange[0] - lnSlowEnd);
    // cubic through the four nearest points
    const double x = (1 / sqrt(sqrt(v.E)) - GridStart) * (intervals / GridWidth);
    const int i = std::clamp(int(x), 1, intervals - 2);
    const double d = x - i, *y = lnExchange + i;
    return (d - 1) * ((d + 1) * (d - 2) / 2 * y[0] - d * (d - 2) / 6 * y[-1]) +
           (d + 1) * d * ((d - 1) / 6 * y[2] - (d - 2) / 2 * y[1]);
}

double LossVariance::operator()(const IonSpeed& v, const CloseCollisions& close, double overProton) const
{
    // Slow ions carry electrons, and they find some electrons of the target too tightly bound: J. Lindhard, M. Scharff,
    // Mat. Fys. Medd. 27 (1953) no. 15.
    const double charge2 = std::min(1., overProton / (Zp * Zp)), x = v.beta2 / velocity2;
    const double bound = x < 3 ? std::min(1., sqrt(x) * (0.68 - 0.008 * x)) : 1;
    const double collisions = bohr * charge2 * bound * v.gamma * v.gamma * close.straggling;
    if (Zp <= 2) return collisions;
    return collisions + (v.E <= SlowEnd ? SlowExchange(v.E) : exp(LnExchange(v)));
}

const LossVariance& GetLossVariance(int Zp, int Zt)
{
    static LossVariance all[101][201];
    Zp = std::clamp(Zp, 1, 200);
    Zt = std::clamp(Zt, 1, 100);
    LossVariance& variance = all[Zt][Zp];
    if (!variance.Zp) variance = LossVariance(Zp, Zt);
    return variance;
}
