#include "montecarlo/reaction/fragmentreaction.h"

#include "nucdata/matter/ionmass.h"
#include "nucdata/momentumconversion.h"
#include "nucdata/proj.h"
#include "numerics/distribution/distribution.h"
#include "platform/options.h"
#include "reactions/fragmentvelocity.h"
#include "reactions/fragmentwidth.h"
#include "transport/transmission.h"

#include <numbers>

constexpr int ShapeIntervals = 8;

static double BetaGammaOf(double energy_MeVu) { return GammaFromEnergy(energy_MeVu) * BetaFromEnergy(energy_MeVu); }

FragmentReaction::FragmentReaction(const Celement& fragment, BeamEnergies beamEnergies)
    : energies(beamEnergies), anglesAtMiddle(Options().reaction_ang), momentaAtMiddle(Options().reaction_mom)
{
    const bool fusion = Options().mechanism == Mechanism::FusionResidue;
    const double mass_MeV = MassInMatter(fragment) * MassUnit_MeV;
    energies.lowest = std::max(energies.lowest, 0.001 * energies.highest);
    atMiddle.SetEnergy(energies.middle);

    double parallel = 0, across = FragmentMomentumWidthTotal(fragment, false, &parallel);
    if (fusion) across = parallel;    // what a residue emits leaves to all sides alike
    width = parallel / mass_MeV;
    asymmetry = fusion ? 0 : 0.01 * Options().Asymmetry;

    const auto peakEnergy = [&](double E) {
        const double shift = fusion ? 0 : RelativeVelocityWidth(fragment, E, GammaFromEnergy(E) * parallel);
        return ScaleEnergyByVelocity(E, FragmentVelocityRatioInTarget(Projectile(), fragment, E) + shift);
    };
    middleEnergy_MeVu = peakEnergy(energies.middle);
    if (!fusion && Options().velocityMethod == ConvolutionVelocity) {
        for (int i = 0; i <= ShapeIntervals; ++i) {
            const double E = std::lerp(energies.lowest, energies.highest, double(i) / ShapeIntervals);
            shapes.push_back(
                {SampledDensity(FragmentMomentumDistribution(fragment, E)), MomentumFromEnergy(fragment, E)});
        }
    } else
        peakOverBeam = EvenTable(energies.lowest, energies.highest, 32,
                                 [&](double E) { return BetaGammaOf(peakEnergy(E)) / BetaGammaOf(E); });
    BuildAngleTable(fragment, parallel, across);
}

void FragmentReaction::BuildAngleTable(const Celement& fragment, double parallel_MeVc, double across_MeVc)
{
    constexpr double WidestRadius = 4.5;
    const double mass_u = MassInMatter(fragment);
    firstKnot = AngleKnots::Below(std::max(0.1 * middleEnergy_MeVu * energies.lowest / energies.middle, 1e-6));
    const int64_t lastKnot = std::max(AngleKnots::Below(2 * energies.highest), firstKnot) + 1;
    for (int64_t knot = firstKnot; knot <= lastKnot; ++knot) {
        const double E = AngleKnots::At(knot);
        const double along = std::pow(GammaFromEnergy(E) * parallel_MeVc, 2), across = across_MeVc * across_MeVc;
        const double limit_rad = 0.001 * FindProductAngle(mass_u, along, across, mass_u * E, 0.001);
        distribution density(0, std::min(limit_rad, std::numbers::pi), 64);
        for (int i = 0; i <= density.GetLastIndex(); ++i) {
            const double theta = density.GetBinX(i);
            density.SetValueAt(i,
                               CalcAngularAcceptanceFactor(mass_u, along, across, mass_u * E, theta) * std::sin(theta));
        }
        const SampledDensity sampled(density);
        angles.emplace_back(0, WidestRadius, 24, [&](double radius) {
            return sampled.Quantile(-std::expm1(-radius * radius / 2)) * std::sqrt(E);
        });
    }
}

double FragmentReaction::FindAngle(double energy_MeVu, double radius) const
{
    const int64_t last = int64_t(angles.size()) - 1;
    const double E = std::clamp(energy_MeVu, AngleKnots::At(firstKnot), AngleKnots::At(firstKnot + last));
    const int64_t i = std::min(AngleKnots::Below(E) - firstKnot, last - 1);
    const double low = angles[i].Value(radius), high = angles[i + 1].Value(radius);
    return (low + (E / AngleKnots::At(firstKnot + i) - 1) * (high - low)) / std::sqrt(E);
}

double FragmentReaction::DrawBetaGamma(const Ray& beam, RayRandom& random) const
{
    if (!shapes.empty()) {
        const double place =
            (beam.energy_MeVu - energies.lowest) / (energies.highest - energies.lowest) * ShapeIntervals;
        const Shape& shape = shapes[int(std::clamp(place + random.Uniform(), 0.0, double(ShapeIntervals)))];
        return beam.betaGamma * shape.momenta.Quantile(random.Uniform()) / shape.ofBeamVelocity;
    }
    double offset = random.Gauss();
    if (asymmetry != 0)    // two half Gaussians that meet without a step
        offset = std::abs(offset) * (2 * random.Uniform() < 1 + asymmetry ? -1 - asymmetry : 1 - asymmetry);
    return beam.betaGamma * peakOverBeam.Value(beam.energy_MeVu) + GammaFromEnergy(beam.energy_MeVu) * width * offset;
}

bool FragmentReaction::React(Ray& ray, RayRandom& random)
{
    if (momentaAtMiddle) {
        Ray product;
        product.SetBetaGamma(DrawBetaGamma(atMiddle, random));
        ray.SetEnergy(EnergyFromBeta(ray.beta * product.beta / atMiddle.beta));
    } else
        ray.SetBetaGamma(DrawBetaGamma(ray, random));
    if (!(ray.energy_MeVu > 0)) return false;

    const double g1 = random.Gauss(), g2 = random.Gauss(), radius = std::sqrt(g1 * g1 + g2 * g2) + 1e-300;
    const double theta = FindAngle(anglesAtMiddle ? middleEnergy_MeVu : ray.energy_MeVu, radius), scale = 1 / radius;
    return ray.DeflectBy(theta, g1 * scale, g2 * scale);
}
