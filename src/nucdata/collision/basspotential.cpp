/*
 * Computes barriers between two nuclei and the fusion cross section that follows from them. A
 * potential of nuclear, Coulomb and centrifugal parts is built from charges and masses, and its
 * barrier is searched from outside inwards. The cross section is the smallest area found between
 * the touching distance and that barrier, either classical or with tunnelling averaged over a
 * spread of barriers. Energies are in MeV, lengths in fm and cross sections in mb. The nuclear
 * part and the width of the barrier come from the program's options at the time of the call.
 */
#include "nucdata/collision/basspotential.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "nucdata/collision/barrierspread.h"
#include "nucdata/constants.h"
#include "nucdata/element.h"
#include "nucdata/kinematics.h"
#include "numerics/distribution/distribution.h"
#include "numerics/numericutilities.h"
#include "platform/novalue.h"
#include "platform/options.h"

namespace {

constexpr double RoundedChargeSquare_MeVfm = 1.44;    // as in the published formulas

// Distance between the centres above the touching one, at which a barrier counts as one (fm).
constexpr double PocketWidth_fm = 0.3;
constexpr double Precision_fm = 1e-6;    // of places on the potential

double BassRadius(int a)
{
    // The lower limits act up to mass 3: for mass 1 the formula would even give -0.23 fm. From
    // mass 4 on, with 0.97 fm, the formula itself holds.
    const double a13 = std::cbrt(a);
    // The formula has no radius for the lightest nuclei: these give the measured reactions of protons and deuterons.
    return std::max(1.16 * a13 - 1.39 / a13, a == 1 ? 0.55 : 0.8);
}

// Interaction barrier after Bass, Nucl. Phys. A231 (1974) 45.
double InteractionBarrier(int z1, int a1, int z2, int a2)
{
    // These radii differ from those of the potential and serve only this estimate. For a neutron
    // the Coulomb term is zero and the result negative, so a lower energy limit taken from it
    // excludes no positive energy.
    const auto radius = [](int a) { return 1.12 * std::cbrt(a) - 0.94 / std::cbrt(a); };
    const double r1 = radius(a1), r2 = radius(a2);
    return 1.438 * z1 * z2 / (r1 + r2 + 3.2) - r1 * r2 / (r1 + r2);
}

// Smallest value of an area (mb) between the touching distance and the barrier: far above the barrier fewer partial waves
// reach the other nucleus than pass over the barrier.
template <class Function>
double SmallestArea(double touching, double barrierRadius, Function area, double* radius)
{
    const int steps = 100;
    const double step = (barrierRadius - touching) / steps;
    // The scan starts with the value at the barrier, and the loop adds the points from the
    // touching distance up to one step before it. If the barrier lies at the touching distance
    // there is no step, and its own value is the answer.
    double best = barrierRadius, smallest = area(best);
    for (int i = 0; i < steps && step > 0; ++i) {
        const double r = touching + i * step, value = area(r);
        if (value < smallest) smallest = value, best = r;
    }
    if (step > 0) {
        // The scan finds the right valley and the search then refines it within one step to either
        // side, without leaving the allowed range. For a range from 9 to 11 fm that is 0.02 fm
        // each way.
        best = FindMinimum(std::max(best - step, touching), std::min(best + step, barrierRadius), Precision_fm, area);
        smallest = std::min(smallest, area(best));
    }
    if (radius) *radius = best;
    return std::max(smallest, 0.);
}

// Transmission through a parabolic barrier summed over all partial waves: Wong, Phys. Rev. Lett. 31 (1973) 766.
double WongCrossSection(double eCm, double barrier, double radius, double hOmega)
{
    const double x = 2 * std::numbers::pi * (eCm - barrier) / hOmega;
    // Both forms equal ln(1 + exp(x)). Far above the barrier exp(x) would overflow, so x is taken
    // out first: x = 1000 gives 1000, not infinity.
    const double logarithm = x > 0 ? x + std::log1p(std::exp(-x)) : std::log1p(std::exp(x));
    // The factor 10 turns fm² into mb. The energy must be above zero, which callers have to
    // ensure.
    return 10 * radius * radius * hOmega / (2 * eCm) * logarithm;
}

}    // namespace

double FermiFunction(double x)
{
    // Beyond these limits the result is 0 or 1 to about 1e-11 or better, and the exponential
    // cannot overflow.
    if (x > 100) return 0;
    if (x < -25) return 1;
    return 1 / (1 + std::exp(x));
}

double CoulombBarrierSimple(int z1, int a1, int z2, int a2)
{
    // Two touching spheres with a small gap. For Be-8 and Al-27 the distance is 1.36 * (2 + 3) +
    // 0.5 = 7.3 fm and the barrier 10.2 MeV.
    return 1.438 * z1 * z2 / (1.36 * (std::cbrt(a1) + std::cbrt(a2)) + 0.5);
}

double CoulombBarrierSimple(const Celement& a, const Celement& b)
{
    return CoulombBarrierSimple(a.GetZ(), a.GetA(), b.GetZ(), b.GetA());
}

// Deformation 0.625 of both fragments and 2 fm between their tips: Wilkins, Steinberg, Chasman, Phys. Rev. C 14
// (1976) 1832.
double CoulombBarrierFromRadii(int z1, int a1, int z2, int a2)
{
    if (z1 <= 0 || z2 <= 0) return 0;
    // The long half-axis of a deformed fragment, 1.64 fm times the cube root of its mass. Be-8 and
    // Al-27 are then 10.2 fm apart, and the barrier is only 7.3 MeV.
    const double elongation = 1.16 * (1 + 2. / 3 * 0.625);
    return RoundedChargeSquare_MeVfm * z1 * z2 / (elongation * (std::cbrt(a1) + std::cbrt(a2)) + 2.0);
}

double CoulombBarrierFromRadii(const Celement& a, const Celement& b)
{
    return CoulombBarrierFromRadii(a.GetZ(), a.GetA(), b.GetZ(), b.GetA());
}

NuclearWell GetNuclearWell()
{
    const FusionOptions& options = Options();
    return {options.NuclPotential == 1, options.WS_V0, options.WS_R0, options.WS_a};
}

// Bass, Phys. Rev. Lett. 39 (1977) 265, and Nuclear Reactions with Heavy Ions (Springer 1980).
FusionPotential::FusionPotential(int z1, int a1, int z2, int a2, const NuclearWell& well)
    : well(well), zz(static_cast<double>(z1) * z2)
{
    // Masses below 1 would divide by zero in the radii and in the reduced mass.
    a1 = std::max(a1, 1), a2 = std::max(a2, 1);
    const double r1 = BassRadius(a1), r2 = BassRadius(a2);
    touching_fm = r1 + r2;
    strength_fm = r1 * r2 / touching_fm;
    wellRadius_fm = well.radius_fm * (std::cbrt(a1) + std::cbrt(a2));
    // Square of hbar over twice the reduced mass; times l(l + 1) / r² it is the centrifugal
    // energy.
    centrifugal_MeVfm2 = HbarC_MeVfm * HbarC_MeVfm * (a1 + a2) / (2 * MassUnit_MeV * a1 * a2);
}

double FusionPotential::Nuclear(double r) const
{
    if (well.woodsSaxon) return -well.depth_MeV * FermiFunction((r - wellRadius_fm) / well.diffuseness_fm);
    // Distance between the two surfaces. The Bass form depends on it alone, apart from its
    // strength, while the Woods-Saxon well has a radius of its own.
    const double s = r - touching_fm;
    return -strength_fm / (0.030 * std::exp(s / 3.30) + 0.0061 * std::exp(s / 0.65));
}

double FusionPotential::Coulomb(double r) const { return RoundedChargeSquare_MeVfm * zz / r; }
double FusionPotential::Centrifugal(double r, double l) const { return centrifugal_MeVfm2 * l * (l + 1) / (r * r); }

FusionBarrier FusionPotential::Barrier(double l) const
{
    const auto height = [&](double r) { return Total(r, l); };
    constexpr double step = 0.05;
    // The barrier is met from outside; what lies behind the pocket does not matter.
    double r = touching_fm + 12, value = height(r);
    // Without charge and angular momentum nothing repels. The potential then falls from the first
    // step inwards, and the search below would take its starting point for a barrier.
    if (zz <= 0 && l <= 0) return {0, touching_fm, false};
    // Goes inwards as long as the potential does not fall. The first fall means that the maximum
    // lies within one step of r, which is where it is refined. If the touching distance comes
    // first, there is no maximum and the height there is returned.
    while (r - step >= touching_fm) {
        const double next = height(r - step);
        if (next < value) break;
        r -= step, value = next;
    }
    if (r - step < touching_fm) return {height(touching_fm), touching_fm, false};
    r = FindMinimum(r - step, r + step, Precision_fm, [&](double x) { return -height(x); });
    // A maximum closer than 0.3 fm to touching keeps its height and place but is not reported as a
    // barrier with a pocket.
    return {height(r), r, r > touching_fm + PocketWidth_fm};
}

double FusionPotential::OuterTurningPoint(double energy, double l) const
{
    // Keeps the division by the energy below finite.
    energy = std::max(energy, 1e-6);
    const FusionBarrier barrier = Barrier(l);
    if (barrier.height_MeV <= energy) return touching_fm;
    // Without the attraction the wave would turn back farther out, so the point lies between that and the barrier.
    const double coulomb = RoundedChargeSquare_MeVfm * zz;
    // The positive root of E r² - C r - L = 0, with Coulomb and centrifugal parts only. For l = 0
    // it is C / E: a charge product of 100 at 10 MeV gives 14.4 fm.
    double outer = (coulomb + std::sqrt(coulomb * coulomb + 4 * energy * centrifugal_MeVfm2 * l * (l + 1))) / (2 * energy);
    double inner = barrier.radius_fm;
    // Halving keeps the potential above the energy at the inner end and not above it at the outer
    // one. A range of 10 fm needs 27 of the 60 halvings allowed.
    for (int i = 0; i < 60 && outer - inner > 1e-7; ++i) {
        const double middle = (outer + inner) / 2;
        (Total(middle, l) > energy ? inner : outer) = middle;
    }
    return (outer + inner) / 2;
}

double FusionPotential::ClassicalCrossSection(double eCm, const FusionBarrier& barrier, double* radius) const
{
    // Set first, so that the caller has a radius also when one of the early returns is taken.
    if (radius) *radius = barrier.radius_fm;
    if (eCm <= barrier.height_MeV) return 0;
    if (zz <= 0) return 10 * std::numbers::pi * touching_fm * touching_fm;
    return SmallestArea(
        touching_fm, barrier.radius_fm,
        [&](double r) { return 10 * std::numbers::pi * r * r * (1 - Total(r, 0) / eCm); }, radius);
}

BassFusion BassFusionCrossSection(const Celement& projectile, const Celement& target, double eCm, double q,
                                  BarrierTransmission shape, distribution* crossSectionCurve,
                                  distribution* potentialCurve)
{
    const int z1 = projectile.GetZ(), a1 = projectile.GetA(), z2 = target.GetZ(), a2 = target.GetA();
    const FusionPotential potential(z1, a1, z2, a2, GetNuclearWell());
    const FusionBarrier barrier = potential.Barrier(0);
    const double hOmega = Options().H_omega > 0 ? Options().H_omega : 3;

    const BarrierSpread spread(projectile, target, barrier.height_MeV, barrier.radius_fm);
    const auto quantum = [&](double r) {
        const double height = potential.Total(r, 0);
        return spread.Average([&](double shift) { return WongCrossSection(eCm, height + shift, r, hOmega); });
    };

    BassFusion result;
    result.barrier_MeV = barrier.height_MeV;
    result.barrierRadius_fm = result.fusionRadius_fm = barrier.radius_fm;

    // Closed if the energy cannot pay for a known negative Q value, as 15 MeV with Q = -20 MeV, or
    // if it is below a tenth of the interaction barrier. Then only the barrier and the radii are
    // filled in.
    const bool open = eCm > 0 && !(HasValue(q) && eCm + q <= 0) && eCm >= 0.1 * InteractionBarrier(z1, a1, z2, a2);
    if (open) {
        double classicalRadius, quantumRadius;
        result.classical_mb = potential.ClassicalCrossSection(eCm, barrier, &classicalRadius);
        // The distance that limits fusion is the same for all barriers.
        SmallestArea(
            potential.TouchingRadius(), barrier.radius_fm,
            [&](double r) { return WongCrossSection(eCm, potential.Total(r, 0) + spread.GetMeanShift(), r, hOmega); },
            &quantumRadius);
        // The search used one barrier at the mean shift, a single evaluation per distance. The
        // full average over 41 barriers is made only at the distance that it found.
        result.quantum_mb = quantum(quantumRadius);
        const bool classical = shape == BarrierTransmission::Classical;
        // Both cross sections are kept in the result; the shape only decides which one is reported
        // as the answer, and its radius with it.
        result.crossSection_mb = classical ? result.classical_mb : result.quantum_mb;
        result.fusionRadius_fm = classical ? classicalRadius : quantumRadius;
    }

    const auto fill = [&](distribution* curve, const char* name, const char* label, auto value) {
        // Each curve is optional and is left out when null.
        if (!curve) return;
        curve->SetName(name);
        curve->SetLabel(label);
        curve->SetLimits(potential.TouchingRadius(), barrier.radius_fm + 12);
        for (int i = 0; i <= curve->GetLastIndex(); ++i) curve->SetBin(i, value(curve->GetBinX(i)));
    };
    fill(crossSectionCurve, "BassCS", "mb", [&](double r) {
        if (!open) return 0.;
        // Inside the curve's range the potential may exceed the energy, where the classical area
        // would be negative; it is drawn as zero.
        if (shape == BarrierTransmission::Classical)
            return std::max(10 * std::numbers::pi * r * r * (1 - potential.Total(r, 0) / eCm), 0.);
        return quantum(r);
    });
    fill(potentialCurve, "BassV", "MeV", [&](double r) { return potential.Total(r, 0); });
    return result;
}

BassFusion BassFusionCrossSection(const Celement& projectile, const Celement& target, double eCm, double q)
{
    const auto shape = Options().BarrierShape == 0 ? BarrierTransmission::Classical : BarrierTransmission::QuantumMechanical;
    return BassFusionCrossSection(projectile, target, eCm, q, shape);
}
