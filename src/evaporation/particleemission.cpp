#include "evaporation/particleemission.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int FluxIntervals = 40;

}

int ParticleEmission::FindCell(double heat_MeV) const
{
    while (cellsEnd_MeV <= heat_MeV) {
        // Narrow enough for the thresholds at the bottom and for the temperature above them.
        const double low = cellsEnd_MeV;
        const double width = std::min(0.2 + 0.03 * low, 0.8 * std::sqrt((low + 3) / levels.GetParameter()));
        const double logStates = levels.LogDensity(low + width / 2) + std::log(width);
        if (!cells.empty()) cells.back().overNext = std::exp(cells.back().logStates - logStates);
        cells.push_back({low, low + width / 2, logStates, 0});
        cellsEnd_MeV = low + width;
    }
    // The energies are asked for in their order.
    while (lastFound + 1 < std::ssize(cells) && cells[lastFound + 1].low_MeV <= heat_MeV) lastFound++;
    while (cells[lastFound].low_MeV > heat_MeV) lastFound--;
    return lastFound;
}

// Near its top the barrier is a parabola (Wong, Phys. Rev. Lett. 31 (1973) 766); below, the flux falls with the factor
// of Gamow. Where the two join they fix the curvature: 4 to 5 MeV, as the fusion of protons and alpha particles shows
// it.
void ParticleEmission::TabulatePenetration() const
{
    const double V = barrier.height_MeV, softness = V / (M_PI * barrier.sommerfeld);
    fluxPointsPerMeV = FluxIntervals / (V + 5 * softness);
    flux.assign(FluxIntervals + 1, 0);
    for (int i = 1; i <= FluxIntervals; i++) {
        const double E = i / fluxPointsPerMeV;
        const double exponent = E > V ? (E - V) / softness : 2 * M_PI * barrier.sommerfeld * (1 - std::sqrt(V / E));
        if (exponent > -30) flux[i] = softness * std::log1p(std::exp(exponent));
    }
}

// Energy times inverse cross section over the geometrical one.
inline double ParticleEmission::GetFlux(double particle_MeV) const
{
    const double place = particle_MeV * fluxPointsPerMeV;
    if (flux.empty() || place >= FluxIntervals) return particle_MeV - barrier.height_MeV;
    const int i = static_cast<int>(place);
    return flux[i] + (place - i) * (flux[i + 1] - flux[i]);
}

double ParticleEmission::Integrate(double available_MeV, double logParentDensity, std::vector<EmissionStep>* steps,
                                   double tail) const
{
    const bool tunnels = barrier.sommerfeld > 0;
    // Particles with a fifth of the barrier's energy are too slow to get out before a gamma ray does.
    const double hottest = available_MeV - barrier.height_MeV * (tunnels ? 0.2 : 1);
    if (!(hottest > 0)) return 0;
    if (tunnels && flux.empty()) TabulatePenetration();
    if (GetFlux(available_MeV) <= 0) return 0;

    // Of the highest cell only a part can be reached.
    int k = FindCell(hottest);
    const double part = hottest - cells[k].low_MeV, middle = hottest - part / 2;
    double states = std::exp(cells[k].logStates - logParentDensity);
    const double wholeWidth = 2 * (cells[k].centre_MeV - cells[k].low_MeV);
    const double fewer = k > 0 ? 1 - (1 - cells[k - 1].overNext) * (1 - part / wholeWidth) / 2 : 1;
    double sum = states * fewer * part / wholeWidth * GetFlux(available_MeV - middle);
    if (steps) steps->push_back({available_MeV - middle, middle, sum, part});

    while (--k >= 0) {
        states *= cells[k].overNext;
        const double heat = cells[k].centre_MeV, weight = states * GetFlux(available_MeV - heat);
        sum += weight;
        if (steps) steps->push_back({available_MeV - heat, heat, weight, 2 * (heat - cells[k].low_MeV)});
        if (weight < tail * sum) break;
    }
    if (!steps || !tunnels) return sum;

    // The same at the slow end, deep below the barrier.
    const auto first =
        std::ranges::find_if(*steps, [&](const EmissionStep& step) { return step.weight >= tail * sum; });
    for (auto step = steps->begin(); step != first; ++step) sum -= step->weight;
    steps->erase(steps->begin(), first);
    return sum;
}
