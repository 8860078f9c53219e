#include "reactions/fusion/targetslices.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <utility>
#include <vector>

#include "evaporation/modelinputs.h"
#include "nucdata/compound.h"
#include "nucdata/matter/range.h"
#include "nucdata/proj.h"
#include "nucdata/tables/nuclidedatabase.h"
#include "nucdata/targetmaterial.h"
#include "reactions/fusion/compoundnuclei.h"
#include "reactions/fusion/partialwaves.h"
#include "reactions/reactionnew.h"

namespace {

// Below the barrier the cross section changes by a factor of three within such a step of the centre-of-mass energy.
constexpr double SliceEnergy_MeV = 0.5;
constexpr int MostSlices = 200;

struct ExcitedSlice {
    Celement target;
    double excitation_MeV, capture_mb;
    double fusing;    // share of the capture that is no quasi-fission
};

// Those that make excited nuclei, from the front on.
std::vector<ExcitedSlice> ListExcitedSlices()
{
    std::vector<ExcitedSlice> slices;
    ForEachFusionSlice([&](const ReactionNew& reaction, double capture_mb) {
        if (!(capture_mb > 0 && reaction.excitation > 0)) return;
        const bool allFuse = Options().Probabilty_CN != 1;
        slices.push_back({reaction.target, reaction.excitation, capture_mb,
                          allFuse ? 1 : ComputePartialWaves(reaction).GetFusing()});
    });
    return slices;
}

// What becomes of the compound nuclei, at excitation energies (MeV) that are the same for all targets: closer together
// where the shares change most.
class DecaysByEnergy {
public:
    // False when the user stopped it.
    bool Cover(const ExcitedSlice& slice, RunMonitor* monitor);
    // Above its threshold a channel grows exponentially, so its logarithm is interpolated.
    double Get(double FusionDecay::*channel, const ExcitedSlice& slice) const;
    // Another beam or model starts anew.
    void KeepForSetup();
    void Clear() { decays.clear(); }

private:
    static constexpr double First_MeV = 2, Bend_MeV = 40;    // the first step, and the energy from which on they grow
    static double FindPlace(double excitation_MeV) { return Bend_MeV / First_MeV * std::asinh(excitation_MeV / Bend_MeV); }
    static double GetEnergy(int place) { return Bend_MeV * std::sinh(place * First_MeV / Bend_MeV); }

    std::map<std::pair<int, int>, FusionDecay> decays;    // by the code of the target nucleus, and place
    ModelInputs inputs;
};

void DecaysByEnergy::KeepForSetup()
{
    const ModelInputs present = ModelInputs().Add(Projectile().GetCode()).AddDecay().AddFusion();
    if (std::exchange(inputs, present) != present) decays.clear();
}

bool DecaysByEnergy::Cover(const ExcitedSlice& slice, RunMonitor* monitor)
{
    const int below = static_cast<int>(FindPlace(slice.excitation_MeV));
    for (const int place : {below, below + 1}) {
        const std::pair key(slice.target.GetCode(), place);
        if (decays.contains(key)) continue;
        ReactionNew reaction(Projectile(), slice.target, 1);
        reaction.SetCMEnergy(GetEnergy(place) - reaction.q);
        const std::optional<FusionDecay> decay = CalcFusionDecay(reaction, monitor);
        if (!decay) return false;
        decays[key] = *decay;
    }
    return true;
}

double DecaysByEnergy::Get(double FusionDecay::*channel, const ExcitedSlice& slice) const
{
    const double place = FindPlace(slice.excitation_MeV);
    const int below = static_cast<int>(place), code = slice.target.GetCode();
    const auto low = decays.find({code, below}), high = decays.find({code, below + 1});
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

static void ForEachSlice(ReactionNew& reaction, const std::function<void(double capture_mb)>& take)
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

void ForEachFusionSlice(const std::function<void(const ReactionNew& reaction, double capture_mb)>& take)
{
    for (const IsotopeShare& isotope : ListIsotopes(TargetMaterial().GetCurrentIngredient())) {
        ReactionNew reaction(Projectile(), isotope.nucleus, Projectile().energy_MeVu);
        ForEachSlice(reaction, [&](double capture_mb) { take(reaction, isotope.share * capture_mb); });
    }
}

void ForgetFusionDecays() { KeptDecays().Clear(); }

bool DecayCompoundOverTarget(RunMonitor* monitor)
{
    KeptDecays().KeepForSetup();
    const std::vector<ExcitedSlice> slices = ListExcitedSlices();
    if (slices.empty()) return true;
    const double faint_mb = 1e-3 * std::ranges::max(slices, {}, &ExcitedSlice::capture_mb).capture_mb;
    return std::ranges::all_of(slices, [&](const ExcitedSlice& slice) {
        return slice.capture_mb < faint_mb || KeptDecays().Cover(slice, monitor);
    });
}

double GetTargetDepthAverage(int mode, int isotopeN)
{
    const auto channel = mode % 10 == 1 ? &FusionDecay::fission : &FusionDecay::breakup;
    double sum_mb = 0, energySum = 0;
    for (const ExcitedSlice& slice : ListExcitedSlices()) {
        if (isotopeN >= 0 && slice.target.GetN() != isotopeN) continue;
        const double part_mb = slice.capture_mb * (mode % 10 == 0 ? slice.fusing : KeptDecays().Get(channel, slice));
        sum_mb += part_mb;
        energySum += part_mb * slice.excitation_MeV;
    }
    return mode < 10 || !(sum_mb > 0) ? sum_mb : energySum / sum_mb;
}
