/*
 * Turns the widths and centre of a beam into rules for drawing, then draws ions from them. The
 * constructor brings the six coordinates to the units of the ray and sorts them into single ones
 * and linked pairs. Draw starts from the mean and adds, rule by rule, a width times a random
 * number from DrawAlone or DrawPair. A coordinate without a rule keeps its mean.
 */
#include "montecarlo/rays/raybeam.h"

#include "beamline/optics/matrix.h"
#include "nucdata/proj.h"
#include "numerics/distribution/distribution.h"

#include <numbers>

RayBeam::RayBeam(const Cproj& projectile, const BEAM& widths, const BEAM& centre) : charge(projectile.GetQ())
{
    Ray nominal;
    nominal.SetEnergy(projectile.energy_MeVu);
    mean = {centre[0], centre[1], centre[2], centre[3], 0, nominal.betaGamma};
    // Momentum is proportional to beta gamma, so a spread in percent becomes a width in beta
    // gamma: 1% at 0.5 gives 0.005. The bunch length goes from mm to m.
    width = {widths[0], widths[1], widths[2], widths[3], 0.001 * widths[4], 0.01 * widths[5] * nominal.betaGamma};

    bool done[6] = {};
    for (int i = 0; i < 6; ++i) {
        if (done[i]) continue;
        done[i] = true;
        const BeamCardWord& card = widths.cards[i];
        const int partner = card.GetLink() - 1;
        // Links count from 1. A coordinate enters one rule at most: if its partner is itself or
        // already taken, it is drawn alone. For a pair, only the card of the coordinate met first
        // is read.
        if (!card.IsUnlinked() && partner >= 0 && partner < 6 && !done[partner]) {
            done[partner] = true;
            rules.push_back({i, partner, card.GetParam2()});
        } else if (width[i] > 0)
            rules.push_back({i, -1, card.GetParam1()});
    }
    distribution shape(-1, 1, 64);
    shape.FillPolynomialShape(-1, 1);
    rounded = SampledDensity(shape);
}

double RayBeam::DrawAlone(int shape, RayRandom& random) const
{
    switch (shape) {
        case GaussShape: return random.Gauss();
        case CutGaussShape:
            // Draws again until the value lies within one sigma, which keeps the Gaussian form
            // inside the cut.
            for (;;)
                if (const double offset = random.Gauss(); std::abs(offset) <= 1) return offset;
        case RectangleShape: return 2 * random.Uniform() - 1;
        case PolynomialShape: return rounded.Quantile(random.Uniform());
        default: return 0;
    }
}

// A point of a figure with the half axes 1.
static std::array<double, 2> DrawPair(int shape, RayRandom& random)
{
    enum { Ellipse, Rectangle, HollowEllipse, HollowRectangle };
    const double u = random.Uniform(), v = 2 * random.Uniform() - 1;
    switch (shape) {
        case Ellipse:
        case HollowEllipse: {
            // The root makes the density even over the area: a quarter of the points, those with u
            // up to 0.25, fall within half the radius.
            const double radius = shape == Ellipse ? std::sqrt(u) : 1, azimuth = std::numbers::pi * v;
            return {radius * std::cos(azimuth), radius * std::sin(azimuth)};
        }
        case Rectangle: return {2 * u - 1, v};
        case HollowRectangle: {
            // u picks one of four sides with equal chance and v the place on it. With u = 0.6 the
            // side is 2, which gives the point (-1, v).
            const int side = int(4 * u);
            const double edge = side % 2 ? 1 : -1;
            return side < 2 ? std::array{v, edge} : std::array{edge, v};
        }
        default: return {0, 0};
    }
}

Ray RayBeam::Draw(RayRandom& random, double& ahead_m) const
{
    std::array<double, 6> value = mean;
    for (const auto& [i, partner, shape] : rules) {
        if (partner < 0) {
            value[i] += width[i] * DrawAlone(shape, random);
            continue;
        }
        const auto [first, second] = DrawPair(shape, random);
        value[i] += width[i] * first;
        value[partner] += width[partner] * second;
    }
    // The first four values go by position into x, a, y and b. SetBetaGamma then derives energy
    // and velocity together.
    Ray ray{value[0], value[1], value[2], value[3]};
    ray.SetBetaGamma(value[5]);
    ray.charge = charge;
    ahead_m = value[4];
    return ray;
}
