#include "reactions/fusion/targetslices.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <vector>

#include "nucdata/compound.h"
#include "nucdata/matter/range.h"
#include "nucdata/proj.h"
#include "nucdata/targetmaterial.h"
#include "reactions/fusion/compoundnuclei.h"
#include "reactions/fusion/partialwaves.h"
#include "reactions/reactionnew.h"

namespace {

// Below the barrier the cross section changes by a factor of three within such a step of the centre-of-mass energy.
constexpr double SliceEnergy_MeV = 0.5;
constexpr int MostSlices = 200;

struct ExcitedSlice {
    double excitation_MeV, capture_mb;
    double fusing;    // share of the capture that is no quasi-fission
};

// Those that make excited nuclei, from the front on.
std::vector<ExcitedSlice> ListExcitedSlices()
{
    ReactionNew reaction(TargetMaterial().GetMainIngredient());
    std::vector<ExcitedSlice> slices;
    ForEachFusionSlice(reaction, [&](double capture_mb) {
        if (!(capture_mb > 0 && reaction.excitation > 0)) return;
        const bool allFuse = Options().Probabilty_CN != 1;
        slices.push_back({reaction.excitation, capture_mb, allFuse ? 1 : ComputePartialWaves(reaction).GetFusing()});
    });
    return slices;
}

// What becomes of the compound nuclei, at excitation energies (MeV) that are the same for all targets: closer together
// where the shares change most.
class DecaysByEnergy {
public:
    // For a reaction at any energy. False when the user stopped it.
    bool Cover(double excitation_MeV, ReactionNew& reaction, RunMonitor* monitor);
    // Above its threshold a channel grows exponentially, so its logarithm is interpolated.
    double Get(double FusionDecay::*channel, double excitation_MeV) const;
    // The beam on another nucleus, or by another model, starts anew.
    void KeepFor(const ReactionNew& reaction);

private:
    static constexpr double First_MeV = 2, Bend_MeV = 40;    // the first step, and the energy from which on they grow
    static double FindPlace(double excitation_MeV) { return Bend_MeV / First_MeV * std::asinh(excitation_MeV / Bend_MeV); }
    static double GetEnergy(int place) { return Bend_MeV * std::sinh(place * First_MeV / Bend_MeV); }

    std::map<int, FusionDecay> decays;
    AASettingsSnapshot models;
    FusionOptions fusion;
    Celement projectile, target;
};

void DecaysByEnergy::KeepFor(const ReactionNew& reaction)
{
    if (models.HasSameModels() && fusion == static_cast<const FusionOptions&>(Options()) &&
        projectile.IsSameNucleus(reaction.projectile) && target.IsSameNucleus(reaction.target))
        return;
    decays.clear();
    models.Store();
    fusion = Options();
    projectile = reaction.projectile;
    target = reaction.target;
}

bool DecaysByEnergy::Cover(double excitation_MeV, ReactionNew& reaction, RunMonitor* monitor)
{
    const int below = static_cast<int>(FindPlace(excitation_MeV));
    for (const int place : {below, below + 1}) {
        if (decays.contains(place)) continue;
        reaction.SetCMEnergy(GetEnergy(place) - reaction.q);
        const std::optional<FusionDecay> decay = CalcFusionDecay(reaction, monitor);
        if (!decay) return false;
        decays[place] = *decay;
    }
    return true;
}

double DecaysByEnergy::Get(double FusionDecay::*channel, double excitation_MeV) const
{
    const double place = FindPlace(excitation_MeV);
    const auto low = decays.find(static_cast<int>(place)), high = decays.find(static_cast<int>(place) + 1);
    if (low == decays.end() || high == decays.end()) return 0;
    const double a = low->second.*channel, b = high->second.*channel, t = place - std::floor(place);
    return a > 0 && b > 0 ? a * std::pow(b / a, t) : std::lerp(a, b, t);
}

DecaysByEnergy& KeptDecays()
{
    static DecaysByEnergy decays;
    return decays;
}

}    // namespace

void ForEachFusionSlice(ReactionNew& reaction, const std::function<void(double capture_mb)>& take)
{
    const Compound& target = TargetMaterial();
    const Cproj& beam = Projectile();
    const double thickness = target.GetEntry3(), front = beam.energy_MeVu;
    const double back = GetEnergyAfterLayer(beam, front, target, thickness);
    const auto takeSlice = [&](double energy_MeVu, double share) {
        reaction.SetEnergy(energy_MeVu);
        take(share * reaction.fusion.crossSection_mb);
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
    ReactionNew reaction(TargetMaterial().GetMainIngredient());
    KeptDecays().KeepFor(reaction);
    const std::vector<ExcitedSlice> slices = ListExcitedSlices();
    if (slices.empty()) return true;
    const double faint_mb = 1e-3 * std::ranges::max(slices, {}, &ExcitedSlice::capture_mb).capture_mb;
    return std::ranges::all_of(slices, [&](const ExcitedSlice& slice) {
        return slice.capture_mb < faint_mb || KeptDecays().Cover(slice.excitation_MeV, reaction, monitor);
    });
}

double GetTargetDepthAverage(int mode)
{
    const auto channel = mode % 10 == 1 ? &FusionDecay::fission : &FusionDecay::breakup;
    double sum_mb = 0, energySum = 0;
    for (const auto& [excitation_MeV, capture_mb, fusing] : ListExcitedSlices()) {
        const double part_mb = capture_mb * (mode % 10 == 0 ? fusing : KeptDecays().Get(channel, excitation_MeV));
        sum_mb += part_mb;
        energySum += part_mb * excitation_MeV;
    }
    return mode < 10 || !(sum_mb > 0) ? sum_mb : energySum / sum_mb;
}
