/*
 * Turns the state of a simulated ray into the quantities that plots and gates ask for. GetRayValue
 * reads one step exactly. A RayProbe settles a quantity, its place in the block list and the
 * detector resolution once, when it is built. Read then takes the rays behind the right steps,
 * forms differences for times and lengths, and folds a time with the RF if asked. Read leaves the
 * resolution out, and AddResolution puts it on top.
 */
#include "montecarlo/line/rayvalues.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/optics/rffolding.h"
#include "nucdata/proj.h"
#include "platform/options.h"

double GetRayValue(int quantity, const Ray& ray, const RayIon& ion, const RayStep& step, bool signedRadius)
{
    using namespace RayQuantity;
    constexpr double LightSpeed_cmns = 100 / NsPerMetre;
    // The sign comes from x alone: x = -3 and y = 4 give -5 with a sign and 5 without.
    const auto radius = [](double x, double y, bool withSign) {
        const double r = std::sqrt(x * x + y * y);
        return withSign && x < 0 ? -r : r;
    };
    const Celement& nucleus = ion.nucleus;
    // The mass is looked up by the ray's own charge, but rigidities and ratios use the charge that
    // the step tells.
    const double mass_u = ion.mass_u[ray.charge], charge = step.GetCharge(ray);
    switch (quantity) {
        case X: return ray.x_mm;
        case AngleX: return ray.a_mrad;
        case Y: return ray.y_mm;
        case AngleY: return ray.b_mrad;
        // In percent: 1.02 times the reference momentum gives 2.
        case MomentumDeviation: return 100 * (ion.GetMomentum(ray) / step.GetReferenceMomentum(ray, ion) - 1);
        case Radial: return radius(ray.x_mm, ray.y_mm, signedRadius);
        case Angle: return AngleOfSlope(radius(SlopeOfAngle(ray.a_mrad), SlopeOfAngle(ray.b_mrad), signedRadius));
        case Energy: return ray.energy_MeVu;
        case TKE: return mass_u * ray.energy_MeVu;
        case Momentum: return ion.GetMomentum(ray);
        case Brho: return BrhoFromEnergy(ray.energy_MeVu, mass_u, charge);
        case Erho: return 1e-6 * ErhoFromBeta(ray.beta, mass_u, charge);
        case EnergyLoss: return ray.loss_MeV;
        case Range: return ray.range_mm;
        case TimeOfFlight: return ray.time_ns;
        case Length: return ray.length_m;
        case Velocity: return ray.beta * LightSpeed_cmns;
        case VelocityZ:
        case VelocityX:
        case VelocityY:
        case VelocityXY: {
            const Slopes s = ray.GetSlopes();
            // Slopes are relative to z, so each share multiplies the velocity along z, which is
            // the full one divided by the secant. VelocityXY takes the sign of x whatever
            // signedRadius says.
            const double share = quantity == VelocityZ ? 1 : quantity == VelocityX ? s.x
                                 : quantity == VelocityY ? s.y : radius(s.x, s.y, true);
            return share * ray.beta * LightSpeed_cmns / s.Secant();
        }
        case Mass: return mass_u;
        case A: return nucleus.GetA();
        case Z: return nucleus.GetZ();
        case N: return nucleus.GetN();
        case Charge: return charge;
        case Electrons: return nucleus.GetZ() - charge;
        case AOverQ: return nucleus.GetADouble() / charge;
        case AMinus2Q: return nucleus.GetA() - 2 * charge;
        case AMinus3Q: return nucleus.GetA() - 3 * charge;
        default: return 0;    // envelope and deposition are curves
    }
}

RayProbe::RayProbe(const TransPlot_component& component, const std::vector<BLOCK*>& blocks)
    : quantity(component.quantity), signedRadius(Options().MC_RadialSign)
{
    const auto find = [&](const BLOCK* block) {
        const auto place = std::find(blocks.begin(), blocks.end(), block);
        return place == blocks.end() ? 0 : int(place - blocks.begin());
    };
    const bool two = RayQuantity::NeedsTwoBlocks(quantity);
    start = find(two ? component.start : component.block);
    stop = find(two ? component.stop : component.block);
    if (start > stop) std::swap(start, stop);
    // Otherwise the period stays 0, which Read takes as no folding.
    if (quantity == RayQuantity::TimeOfFlight && component.foldWithRF) {
        period_ns = RfFolding::OfBeam().period_ns;
        timeShift_ns = Options().TofShift;
        rfDivider = Settings().plots.rfDivider;
    }
    // Needs start and stop, so it comes after both are settled.
    TakeResolution(blocks);
}

void RayProbe::TakeResolution(const std::vector<BLOCK*>& blocks)
{
    const auto detectorAt = [&](size_t i) -> const Compound* {
        return blocks[i]->GetKind() == BlockKind::Material ? &static_cast<const BLOCK_Compound*>(blocks[i])->material
                                                           : nullptr;
    };
    const auto takeEnergyResolution = [&](const Compound* detector) {
        if (!detector) return;
        // Mode 0 gives the resolution in percent of the value, any other mode as an absolute
        // width.
        if (detector->GetResolutionMode() == 0) relativeSigma = 0.01 * detector->GetResolutionE();
        else absoluteSigma = detector->GetResolutionE();
    };
    const Compound* const here = detectorAt(stop);
    // Positions have an option of their own; the other quantities stay exact unless the general
    // one is on.
    if (quantity == RayQuantity::X || quantity == RayQuantity::Y) {
        if (here && Options().XYresolution)
            absoluteSigma = quantity == RayQuantity::X ? here->GetResolutionCoef1() : here->GetResolutionCoef2();
    } else if (!Options().resolution)
        return;
    if (quantity == RayQuantity::EnergyLoss) takeEnergyResolution(here);
    if (quantity == RayQuantity::TKE) {    // the next detector stops the ion
        // The search starts behind the block itself. With no detector further down, the energy
        // stays exact.
        size_t next = stop + 1;
        while (next < blocks.size() && !detectorAt(next)) ++next;
        if (next < blocks.size()) takeEnergyResolution(detectorAt(next));
    }
    // Both detectors contribute, added in quadrature: 0.3 and 0.4 give 0.5.
    if (quantity == RayQuantity::TimeOfFlight)
        for (const Compound* detector : {detectorAt(start), here})
            if (detector) absoluteSigma = std::hypot(absoluteSigma, detector->GetResolutionCoef0());
}

bool RayProbe::MeasuresAs(const RayProbe& other) const
{
    // The period tells a folded time from a plain one between the same blocks.
    return quantity == other.quantity && start == other.start && stop == other.stop && period_ns == other.period_ns;
}

double RayProbe::Read(const Ray* rays, const RayIon& ion, const RayStep* steps, RayRandom& random) const
{
    if (quantity == RayQuantity::Length) return std::abs(rays[stop].length_m - rays[start].length_m);
    if (quantity != RayQuantity::TimeOfFlight) return GetRayValue(quantity, rays[stop], ion, steps[stop], signedRadius);
    const double time_ns = std::abs(rays[stop].time_ns - rays[start].time_ns);
    if (period_ns == 0) return time_ns;
    // The folded time is put into a random one of rfDivider periods. With a period of 50 ns, a
    // divider of 2 and a sum of 120 ns, it reads 20 or 70.
    return int(random.Uniform() * rfDivider) * period_ns +
           std::fmod(time_ns + ion.startTime_ns + timeShift_ns, period_ns);
}
