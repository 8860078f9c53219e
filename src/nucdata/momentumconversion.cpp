#include "nucdata/momentumconversion.h"

#include <algorithm>
#include <cmath>

#include "nucdata/element.h"
#include "nucdata/kinematics.h"
#include "numerics/distribution/distribution.h"

namespace {

// Lays the source out on another axis. toNew and toOld turn abscissae into each other and grow with them; slope is
// d(old)/d(new), by which the values change so that the area stays.
template <class ToNew, class ToOld, class Slope>
void ChangeAxis(const distribution& source, distribution& result, double low, double high, ToNew toNew, ToOld toOld,
                Slope slope)
{
    result.SetLimits(toNew(low), toNew(high));
    const int last = result.GetLastIndex();
    for (int i = 0; i <= last; ++i) {
        const double x = result.GetBinX(i);
        // rounding must not push the edge points out of the source
        const double old = std::clamp(toOld(x), low, high);
        result.SetValueAt(i, source.Value(old, FourPointMethod) * slope(x));
    }
}

double LowMomentum(const distribution& momentum) { return std::max(momentum.GetLowEdge(), 0.); }

// At rest the density in energy has no limit: the first point follows from the next two.
void MendFirstPoint(distribution& energy)
{
    if (energy.GetXmin() > 0 || energy.GetLastIndex() < 2) return;
    const double v1 = energy.GetValueAt(1), v2 = energy.GetValueAt(2);
    energy.SetValueAt(0, v1 > 0 && v2 > 0 ? std::min(v1 * v1 / v2, 2 * v1) : v1);
}

}    // namespace

void ConvertMomentumToEnergyDistribution(const Celement& nucleus, const distribution& momentum, distribution& energy)
{
    const double mass = nucleus.GetIonMassAtOwnQ();
    ChangeAxis(
        momentum, energy, LowMomentum(momentum), momentum.GetHighEdge(),
        [&](double p) { return EnergyFromMomentumMass(mass, p); },
        [&](double e) { return MomentumFromEnergyMass(mass, e); },
        [&](double e) { return mass / std::max(BetaFromEnergy(e), 1e-9); });
    MendFirstPoint(energy);
}

void ConvertEnergyToMomentumDistribution(const Celement& nucleus, const distribution& energy, distribution& momentum)
{
    const double mass = nucleus.GetIonMassAtOwnQ();
    ChangeAxis(
        energy, momentum, std::max(energy.GetLowEdge(), 0.), energy.GetHighEdge(),
        [&](double e) { return MomentumFromEnergyMass(mass, e); },
        [&](double p) { return EnergyFromMomentumMass(mass, p); },
        [&](double p) { return BetaFromEnergy(EnergyFromMomentumMass(mass, p)) / mass; });
}

void ConvertMomentumToBrhoDistribution(double charge, const distribution& momentum, distribution& brho)
{
    const double scale = MomentumFromBrho(1, charge > 0 ? charge : 1);
    ChangeAxis(
        momentum, brho, momentum.GetLowEdge(), momentum.GetHighEdge(), [&](double p) { return p / scale; },
        [&](double x) { return x * scale; }, [&](double) { return scale; });
}

void ConvertMomentumToErhoDistribution(const Celement& nucleus, double charge, const distribution& momentum,
                                       distribution& erho)
{
    constexpr double mega = 1e6;
    const double q = charge > 0 ? charge : 1, mass = nucleus.GetIonMass(static_cast<int>(std::lround(q)));
    const auto toOld = [&](double x) { return MomentumFromErho(x * mega, mass, q); };
    // Erho grows with p beta, so p d(Erho)/dp = Erho (2 - beta^2)
    ChangeAxis(
        momentum, erho, LowMomentum(momentum), momentum.GetHighEdge(),
        [&](double p) { return ErhoFromMomentum(p, mass, q) / mega; }, toOld, [&](double x) {
            const double p = toOld(x), beta = BetaFromEnergy(EnergyFromMomentumMass(mass, p));
            return p / std::max(x * (2 - beta * beta), 1e-12);
        });
    MendFirstPoint(erho);
}

void ConvertMomentumToRelativeVelocityDistribution(const Celement& nucleus, const distribution& momentum,
                                                   distribution& velocity, double beta)
{
    const double mass = nucleus.GetIonMassAtOwnQ();
    if (!(beta > 0)) beta = 1;
    ChangeAxis(
        momentum, velocity, LowMomentum(momentum), momentum.GetHighEdge(),
        [&](double p) { return BetaFromEnergy(EnergyFromMomentumMass(mass, p)) / beta; },
        [&](double v) { return MomentumFromEnergyMass(mass, EnergyFromBeta(v * beta)); },
        [&](double v) {
            const double gamma = GammaFromEnergy(EnergyFromBeta(v * beta));
            return mass * MassUnit_MeV * gamma * gamma * gamma * beta;
        });
}

void RebinDistributionScaled(const distribution& source, distribution& scaled, double reference)
{
    if (!(reference > 0)) reference = 0.9999999;
    ChangeAxis(
        source, scaled, source.GetLowEdge(), source.GetHighEdge(),
        [&](double x) { return 100 * (x - reference) / reference; },
        [&](double y) { return reference * (1 + 0.01 * y); }, [&](double) { return 0.01 * reference; });
}

double ScaleEnergyByVelocity(double energy, double factor)
{
    return factor == 1 ? energy : EnergyFromBeta(BetaFromEnergy(energy) * factor);
}
