#include "reactions/fusion/compoundnuclei.h"

#include <algorithm>
#include <cmath>

#include "nucdata/compound.h"
#include "nucdata/targetmaterial.h"
#include "reactions/fusion/partialwaves.h"
#include "reactions/fusion/targetslices.h"
#include "reactions/reactionnew.h"

namespace {

// Groups up to the last wave that makes a compound nucleus. They are the same at every beam energy.
constexpr double GroupCount = 16;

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
    const double atomShare = target.GetComponentFraction(target.GetMainIngredient());
    ReactionNew reaction(target.GetMainIngredient());
    CompoundNuclei nuclei(reaction);
    ForEachFusionSlice(reaction, [&](double fusion_mb) { nuclei.Add(atomShare * fusion_mb); });
    return nuclei.MakeTask();
}
