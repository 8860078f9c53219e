#include "reactions/fusion/compoundnuclei.h"

#include <algorithm>
#include <cmath>

#include "nucdata/matter/range.h"
#include "nucdata/targetmaterial.h"
#include "reactions/fusion/partialwaves.h"
#include "reactions/reactionnew.h"

namespace {

// Groups up to the last wave that makes a compound nucleus. They are the same at every beam energy.
constexpr double GroupCount = 16;

// Below the barrier the cross section changes by a factor of three within such a step of the centre-of-mass energy.
constexpr double SliceEnergy_MeV = 0.5;
constexpr int MostSlices = 200;

}    // namespace

void CompoundNuclei::Add(double crossSection_mb)
{
    if (!(crossSection_mb > 0) || !(reaction.excitation > 0)) return;
    const PartialWaves waves = ComputePartialWaves(reaction);
    const int lastL = Options().UseVanishing ? std::min(reaction.lCritical, waves.LBfis0) : reaction.lCritical;
    const double step = std::max(lastL / GroupCount, 1.), all = waves.sum[FusionPart::Compound];

    // A wave between two groups goes to both, so that the mean angular momentum stays.
    std::vector<double> shares(static_cast<size_t>(waves.GetLastL() / step) + 2, 0);
    for (int L = 0; L <= waves.GetLastL() && all > 0; ++L) {
        const size_t below = static_cast<size_t>(L / step);
        const double share = waves.byL[L][FusionPart::Compound] / all, upper = L / step - below;
        shares[below] += share * (1 - upper);
        shares[below + 1] += share * upper;
    }
    if (!(all > 0)) shares[0] = 1;

    // The faint ends of the distribution join their neighbours.
    while (shares.size() > 1 && shares.back() < 1e-4) {
        shares[shares.size() - 2] += shares.back();
        shares.pop_back();
    }
    while (groups.size() < shares.size()) groups.push_back({groups.size() * step});
    for (size_t i = 0; i < shares.size(); ++i)
        if (shares[i] > 0) groups[i].energies.push_back({reaction.excitation, crossSection_mb * shares[i]});
}

AblationTask CompoundNuclei::MakeTask() const
{
    AblationTask task;
    task.initial = reaction.compound;
    task.crossSection_mb = 0;    // without groups nothing has fused
    task.spinGroups = groups;
    return task;
}

AblationTask MakeFusionInTarget()
{
    const Compound& target = TargetMaterial();
    const Cproj& beam = Projectile();
    ReactionNew reaction(target.GetMainIngredient());
    CompoundNuclei nuclei(reaction);

    const double thickness = target.GetEntry3(), front = beam.energy_MeVu;
    const double back = GetEnergyAfterLayer(beam, front, target, thickness);
    const double atomShare = target.GetComponentFraction(target.GetMainIngredient());
    const auto addSlice = [&](double energy_MeVu, double share) {
        reaction.SetEnergy(energy_MeVu);
        nuclei.Add(atomShare * share * reaction.fusion.crossSection_mb * reaction.formationProbability);
    };
    if ((front - back) * reaction.reducedMass_u < 1e-3) {
        addSlice(front, 1);
        return nuclei.MakeTask();
    }

    // Where the beam has become too slow to fuse, the target adds thickness and nothing else.
    const double barrier = reaction.barrier.height_MeV / reaction.reducedMass_u;
    const double last = std::max(back, std::min(front, barrier) / 2);
    const double wanted = std::ceil((front - last) * reaction.reducedMass_u / SliceEnergy_MeV);
    const int slices = static_cast<int>(std::clamp<double>(wanted, 4, MostSlices));
    const double step = (front - last) / slices;
    const IonRange range = SelectRangeTable(beam, target);
    for (int i = 0; i < slices; ++i) {
        const double entering = front - i * step;
        addSlice(entering - step / 2, (range.GetRange(entering) - range.GetRange(entering - step)) / thickness);
    }
    return nuclei.MakeTask();
}
