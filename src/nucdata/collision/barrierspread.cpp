#include "nucdata/collision/barrierspread.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "nucdata/element.h"
#include "nucdata/tables/shell.h"
#include "numerics/numericutilities.h"

namespace {

// Quadrupole deformation. It grows with the number of partners that a valence nucleon has of the other kind, and is
// complete at about five: Casten, Brenner, Haustein, Phys. Rev. Lett. 58 (1987) 658.
double EstimateDeformation(const Celement& nucleus)
{
    const double protons = Shell::CountValence(nucleus.GetZ()), neutrons = Shell::CountValence(nucleus.GetN());
    return protons * neutrons > 0 ? 0.3 * std::tanh(protons * neutrons / (protons + neutrons) / 3) : 0;
}

// Relative spread of the barrier over the orientations of one nucleus. Its tip reaches out to the other one, but brings
// its charge nearer too.
double GetOrientationSpread(const Celement& nucleus, double barrierRadius_fm)
{
    const double size = std::min(1.2 * std::cbrt(nucleus.GetA()) / barrierRadius_fm, 1.);
    return EstimateDeformation(nucleus) / std::sqrt(4 * std::numbers::pi) * size * (1 - 0.6 * size);
}

}    // namespace

BarrierSpread::BarrierSpread(const Celement& projectile, const Celement& target, double barrier_MeV, double radius_fm)
{
    // Measured barriers lie a little below those of the potential, and even those of closed shells have a width.
    constexpr double lowering = 0.008, vibration = 0.013;
    mean_MeV = -lowering * barrier_MeV;
    sigma_MeV = barrier_MeV * std::hypot(vibration, GetOrientationSpread(projectile, radius_fm),
                                         GetOrientationSpread(target, radius_fm));
}

const std::array<double, BarrierSpread::Count>& BarrierSpread::Weights()
{
    static const std::array<double, Count> weights = [] {
        std::array<double, Count> gaussian;
        double sum = 0;
        for (int i = 0; i < Count; ++i) sum += gaussian[i] = std::exp(-Sqr(GetDeviation(i)) / 2);
        for (double& weight : gaussian) weight /= sum;
        return gaussian;
    }();
    return weights;
}
