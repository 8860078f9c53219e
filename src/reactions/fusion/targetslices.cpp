#include "reactions/fusion/targetslices.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "evaporation/compoundevaporation.h"
#include "nucdata/compound.h"
#include "nucdata/matter/range.h"
#include "nucdata/proj.h"
#include "nucdata/targetmaterial.h"
#include "reactions/reactionnew.h"

namespace {

// Below the barrier the cross section changes by a factor of three within such a step of the centre-of-mass energy.
constexpr double SliceEnergy_MeV = 0.5;
constexpr int MostSlices = 200;

// The decay is calculated at a few excitation energies, at least so far apart.
constexpr double DecayStep_MeV = 2;
constexpr int MostDecaySteps = 8;

struct ExcitedSlice {
    double excitation_MeV, fusion_mb;
};

// Those that make compound nuclei, from the front on.
std::vector<ExcitedSlice> ListExcitedSlices()
{
    ReactionNew reaction(TargetMaterial().GetMainIngredient());
    std::vector<ExcitedSlice> slices;
    ForEachFusionSlice(reaction, [&](double fusion_mb) {
        if (fusion_mb > 0 && reaction.excitation > 0) slices.push_back({reaction.excitation, fusion_mb});
    });
    return slices;
}

// Of 1 mb, by rising excitation energy.
std::vector<CompoundDecay>& DecaysOverTarget()
{
    static std::vector<CompoundDecay> decays;
    return decays;
}

// Above its threshold a channel grows exponentially, so its logarithm is interpolated.
double GetDecayShare(double CompoundDecay::*channel, double excitation_MeV)
{
    const std::vector<CompoundDecay>& decays = DecaysOverTarget();
    if (decays.empty()) return 0;
    const auto above = std::ranges::lower_bound(decays, excitation_MeV, {}, &CompoundDecay::excitation_MeV);
    if (above == decays.begin()) return decays.front().*channel;
    if (above == decays.end()) return decays.back().*channel;
    const CompoundDecay &low = above[-1], &high = *above;
    const double t = (excitation_MeV - low.excitation_MeV) / (high.excitation_MeV - low.excitation_MeV);
    if (!(low.*channel > 0 && high.*channel > 0)) return std::lerp(low.*channel, high.*channel, t);
    return low.*channel * std::pow(high.*channel / low.*channel, t);
}

}    // namespace

void ForEachFusionSlice(ReactionNew& reaction, const std::function<void(double fusion_mb)>& take)
{
    const Compound& target = TargetMaterial();
    const Cproj& beam = Projectile();
    const double thickness = target.GetEntry3(), front = beam.energy_MeVu;
    const double back = GetEnergyAfterLayer(beam, front, target, thickness);
    const auto takeSlice = [&](double energy_MeVu, double share) {
        reaction.SetEnergy(energy_MeVu);
        take(share * reaction.fusion.crossSection_mb * reaction.formationProbability);
    };
    if ((front - back) * reaction.reducedMass_u < 1e-3) return takeSlice(front, 1);

    // Where the beam has become too slow to fuse, the target adds thickness and nothing else.
    const double barrier = reaction.barrier.height_MeV / reaction.reducedMass_u;
    const double last = std::max(back, std::min(front, barrier) / 2);
    const double wanted = std::ceil((front - last) * reaction.reducedMass_u / SliceEnergy_MeV);
    const int slices = static_cast<int>(std::clamp<double>(wanted, 4, MostSlices));
    const double step = (front - last) / slices;
    const IonRange range = SelectRangeTable(beam, target);
    for (int i = 0; i < slices; ++i) {
        const double entering = front - i * step;
        takeSlice(entering - step / 2, (range.GetRange(entering) - range.GetRange(entering - step)) / thickness);
    }
}

bool DecayCompoundOverTarget(RunMonitor* monitor)
{
    std::vector<CompoundDecay>& decays = DecaysOverTarget();
    decays.clear();
    std::vector<ExcitedSlice> slices = ListExcitedSlices();
    if (slices.empty()) return true;
    const double faint_mb = 1e-3 * std::ranges::max(slices, {}, &ExcitedSlice::fusion_mb).fusion_mb;
    std::erase_if(slices, [=](const ExcitedSlice& slice) { return slice.fusion_mb < faint_mb; });

    const double lowest = slices.back().excitation_MeV, highest = slices.front().excitation_MeV;
    const int steps = static_cast<int>(std::min<double>(std::ceil((highest - lowest) / DecayStep_MeV), MostDecaySteps));
    const Celement compound = ReactionNew(TargetMaterial().GetMainIngredient()).compound;
    for (int i = 0; i <= steps; ++i) {
        // Closer together at low energies, where the shares change most.
        const double excitation_MeV = lowest * std::pow(highest / lowest, i / std::max<double>(steps, 1));
        std::array<CompoundDecay, 3> rows{{{excitation_MeV, 1}}};
        if (!RunCompoundEvaporationAtDepths(compound, rows, 0, 0, nullptr, monitor)) return false;
        decays.push_back(rows[0]);
    }
    return true;
}

double GetTargetDepthAverage(int mode)
{
    const auto channel = mode % 10 == 1 ? &CompoundDecay::fission_mb : &CompoundDecay::breakup_mb;
    double sum_mb = 0, energySum = 0;
    for (const auto& [excitation_MeV, fusion_mb] : ListExcitedSlices()) {
        const double part_mb = fusion_mb * (mode % 10 == 0 ? 1 : GetDecayShare(channel, excitation_MeV));
        sum_mb += part_mb;
        energySum += part_mb * excitation_MeV;
    }
    return mode < 10 || !(sum_mb > 0) ? sum_mb : energySum / sum_mb;
}
