#include "reactions/epax.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "evaporation/fissioncompare.h"
#include "nucdata/collision/losscrosssection.h"
#include "nucdata/compound.h"
#include "nucdata/element.h"
#include "nucdata/proj.h"
#include "nucdata/targetmaterial.h"
#include "platform/options.h"
#include "platform/user.h"
#include "reactions/modelcrosssections.h"

namespace {

double Power10(double x) { return std::exp(x * std::numbers::ln10); }

// Charge in the valley of stability.
double StableCharge(double a) { return a / (1.98 + 0.0155 * std::pow(a, 2. / 3)); }

// Distance of the fragments from the valley, and how much of the projectile's distance they remember.
double ChargeCentroid(int method, double a, double x, double excess)
{
    double shift, memory;
    if (method == EPAX_100) {
        shift = a < 66 ? 2.041e-4 * a * a : 2.703e-2 * a - 0.895;
        if (x > 0.86) shift *= 1 - 51 * std::pow(x - 0.86, 2);
        memory = excess < 0 ? 0.4 * x * x + 0.6 * std::pow(x, 4) : 0.6 * std::pow(x, 4);
    } else {
        shift = (a <= 71.35 ? 2.1353e-4 * a * a : 3.0470e-2 * a - 1.0870);
        if (x > 0.80) shift *= 1 - 25 * std::pow(x - 0.80, 2);
        shift += 0.002 * a;
        const double steepness = method == EPAX_31a ? 10.25 : 10.10;
        memory = excess < 0 ? 0.4 * x * x + 0.6 * std::pow(x, 4) : std::exp(-10.25 + steepness * x);
    }
    return StableCharge(a) + shift + memory * excess;
}

// The lightest fragments are mostly evaporated or emitted in the collision, which the parametrisation does not know: so many
// of them leave in each reaction. Good to a factor of 2.
double LightFragmentsPerReaction(int z, int a)
{
    if (z == 1) return a == 1 ? 0.50 : a == 2 ? 0.15 : a == 3 ? 0.08 : 0;
    if (z == 2) return a == 3 ? 0.05 : a == 4 ? 0.50 : 0;
    return 0;
}

}    // namespace

double EPAX1ChargeDispersion(int projectileA, int projectileZ, int fragmentA)
{
    if (projectileA < 1 || fragmentA < 1) return 0;
    return ChargeCentroid(EPAX_100, fragmentA, static_cast<double>(fragmentA) / projectileA,
                          projectileZ - StableCharge(projectileA));
}

// Suemmerer et al., Phys. Rev. C 42 (1990) 2546 (1.00); Suemmerer and Blank, C 61 (2000) 034607 (2.15); Suemmerer, C 86
// (2012) 014601 with the erratum C 87 (2013) 039903 (3.1a).
EpaxTable::EpaxTable(int method, int zp, int projectileA, double targetA, const EpaxCoefficients& user)
    : projectileZ(zp), projectileN(projectileA - zp), chargeExcess(zp - StableCharge(std::max(projectileA, 1))),
      version3(method == EPAX_31a)
{
    const double ap = projectileA, ap13 = std::cbrt(ap), at13 = std::cbrt(targetA), d = chargeExcess;
    const double size = method == EPAX_100 ? 0.450 * (ap13 + at13 - 2.38)
                        : version3         ? 0.270 * (ap13 + at13 - 1.80)
                                           : 0.270 * (ap13 + at13 - 2.38);    // barn
    const double massSlope = version3 ? std::exp(-1.731 - 0.01399 * ap) : std::exp(-2.584 - 7.57e-3 * ap);

    masses.resize(std::max(projectileA, 1));
    for (int i = 1; i < projectileA; ++i) {
        Mass& mass = masses[i];
        const double a = i, x = a / ap;

        double yield = std::max(size, 0.) * massSlope * std::exp(-massSlope * (ap - a));
        if (version3) {
            if (x > 0.75) yield *= std::exp(0.10 * ap * std::pow(x - 0.75, 2));
        } else if (method != EPAX_100 && x > 0.90) {
            yield *= 1 + 200 * std::pow(x - 0.90, 2);
        }

        mass.stableZ = StableCharge(a);
        mass.centre = ChargeCentroid(method, a, x, d);

        if (method == EPAX_100) {
            mass.slope = std::exp(0.778 - 6.770e-3 * a);
            if (x > 0.86) mass.slope *= 1 + 20 * std::pow(x - 0.86, 2);
            mass.neutronPower = 1.50, mass.protonPower = 2.00;
        } else if (version3) {
            mass.slope = 2.78 * std::exp((d < 0 ? 0.0412 : 0.124) * d) * std::exp(-0.015 * a + 3.20e-5 * a * a);
            if (x > 0.85) mass.slope *= std::exp(30 * std::sqrt(ap) * std::pow(x - 0.85, 3));
            mass.neutronPower = 1.65, mass.protonPower = 2.10;
        } else {
            mass.slope = std::exp(0.885 - 9.8160e-3 * a);
            if (x > 0.82) mass.slope *= 1 + 20 * ap * std::pow(x - 0.82, 4);
            if (d < 0) mass.slope *= std::max(1 - 0.0833 * std::abs(d), 0.01);
            const EpaxCoefficients published;
            const EpaxCoefficients& c = method == EPAX_215_user ? user : published;
            mass.neutronPower = c.neutronPower;
            mass.protonPower = c.protonPower[0] + c.protonPower[1] * a + c.protonPower[2] * a * a;
            yield *= c.norm;
        }
        mass.height = 1000 * yield * std::sqrt(mass.slope / std::numbers::pi);

        mass.tailSlope = 1.2 + 0.647 * std::pow(a / 2, 0.3);
        mass.tailStart = method == EPAX_100 ? 1e9 : mass.centre + mass.tailSlope * std::numbers::ln10 / (2 * mass.slope);
        mass.tailHeight = mass.height * std::exp(-mass.slope * std::pow(mass.tailStart - mass.centre, mass.protonPower));
    }
}

double EpaxTable::Get(int z, int a) const
{
    if (a < 1 || a >= static_cast<int>(masses.size()) || z < 1 || z > a) return 0;
    if (z > projectileZ || a - z > projectileN) return 0;    // a pick-up
    const Mass& mass = masses[a];
    if (z > mass.tailStart) return mass.tailHeight * Power10(-mass.tailSlope * (z - mass.tailStart));

    const double distance = mass.centre - z;
    double value = mass.height * std::exp(-mass.slope * std::pow(std::abs(distance),
                                                                 distance > 0 ? mass.neutronPower : mass.protonPower));
    // Very neutron-rich fragments of neutron-rich projectiles are rarer than the slope says, never more frequent.
    if (version3 && chargeExcess < 0) {
        const double missing = mass.stableZ - z, beyond = missing + chargeExcess + 2.4;
        if (missing > chargeExcess + 2.4 && beyond > 0)
            value *= Power10(2.3e-3 * chargeExcess * beyond * beyond * beyond);
    }
    return value;
}

// ---- the calculator

struct EPAX::Cache {
    int method = -1, projectileZ = 0, projectileA = 0;
    EpaxCoefficients coefficients;
    struct Part {
        int targetA;
        EpaxTable table;
    };
    std::vector<Part> parts;
};

EPAX::EPAX(User* owner) : cache(std::make_unique<Cache>()), owner(owner) {}
EPAX::~EPAX() = default;

double EPAX::Fragmentation(int method, const Celement& projectile, const Compound& material, int z, int a)
{
    const OptionRecord& options = Options();
    const EpaxCoefficients coefficients{options.EPAX_p_Norm, options.EPAX_p_Un,
                                        {options.EPAX_p_Up0, options.EPAX_p_Up1, options.EPAX_p_Up2}};
    if (cache->method != method || cache->projectileZ != projectile.GetZ() || cache->projectileA != projectile.GetA() ||
        (method == EPAX_215_user && !(cache->coefficients == coefficients))) {
        cache->method = method;
        cache->projectileZ = projectile.GetZ(), cache->projectileA = projectile.GetA();
        cache->coefficients = coefficients;
        cache->parts.clear();
    }

    const bool correctLight = method == EPAX_215_user && options.EPAX_p_H == 1 && a < projectile.GetA();
    const double lightNumber = LightFragmentsPerReaction(z, a);
    double sum = 0;
    for (int i = 0; i < Compound::MaxIngredients; ++i) {
        if (!material.IsIngredientUsed(i)) continue;
        const int targetA = material.GetIngredientA(i);
        auto part = std::find_if(cache->parts.begin(), cache->parts.end(), [&](auto& p) { return p.targetA == targetA; });
        if (part == cache->parts.end()) {
            const EpaxTable table(method, projectile.GetZ(), projectile.GetA(), targetA, coefficients);
            part = cache->parts.insert(part, {targetA, table});
        }
        double value = part->table.Get(z, a);

        if (correctLight) {
            if (lightNumber > 0)
                value = std::max(value, lightNumber * TotalReactionCrossSection(projectile.GetZ(), projectile.GetA(),
                                                                                material.GetIngredientZ(i), targetA,
                                                                                Projectile().energy_MeVu));
            if (z == 3) value *= 3;
        }
        sum += material.GetComponentFraction(i) * value;
    }
    return sum;
}

double EPAX::CrossSection(int z, int a, int method, bool byMechanism)
{
    const int mechanism = byMechanism ? Options().mechanism : Mechanism::Fragmentation;
    if (method < 0 || mechanism == Mechanism::TwoBody) method = Options().crossSectionMethod;

    switch (mechanism) {
    case Mechanism::FusionResidue: return FusionResidueCrossSection(owner, z, a);
    case Mechanism::FusionFission: return FissionCrossSectionFusion(a, z, false, owner);
    case Mechanism::CoulombFission:
    case Mechanism::AbrasionFissionLow:
    case Mechanism::AbrasionFissionMiddle:
    case Mechanism::AbrasionFissionHigh: {
        const std::unique_ptr<RunMonitor> monitor = owner ? owner->Watch("Fission cross sections") : nullptr;
        const double value = mechanism == Mechanism::CoulombFission
                                 ? FissionCrossSectionCoulomb(a, z, false, monitor.get())
                                 : FissionCrossSectionAbrasion(a, z, mechanism - Mechanism::AbrasionFissionLow, false,
                                                               monitor.get());
        if (value < 0) AblationRangeSettings().escapeRequested = true;
        return std::max(value, 0.);
    }
    case Mechanism::Isol: return 1;
    default: break;
    }
    if (method == AbrasionAblationMethod) return AbrasionAblationCrossSection(owner, z, a);
    return Fragmentation(method, Projectile(), TargetMaterial(), z, a);
}

double EPAX::CrossSectionOfNucleus(const Celement& nucleus, int method, bool byMechanism)
{
    return CrossSection(nucleus.GetZ(), nucleus.GetA(), method, byMechanism);
}

double EPAX::CrossSectionForProjectile(const Celement& fragment, const Celement& projectile, const Compound& material)
{
    // A run of the abrasion-ablation model for every nucleus that arrives would take hours.
    const int method = Options().crossSectionMethod == AbrasionAblationMethod ? EPAX_31a : Options().crossSectionMethod;
    return Fragmentation(method, projectile, material, fragment.GetZ(), fragment.GetA());
}

namespace {
std::unique_ptr<EPAX>& SharedCalculator()
{
    static auto calculator = std::make_unique<EPAX>();
    return calculator;
}
}    // namespace

EPAX& CrossSections() { return *SharedCalculator(); }
void SetCrossSectionOwner(User* owner) { SharedCalculator() = std::make_unique<EPAX>(owner); }
