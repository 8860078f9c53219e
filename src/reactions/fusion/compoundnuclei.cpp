#include "reactions/fusion/compoundnuclei.h"

#include <algorithm>
#include <cmath>

#include "evaporation/ablationstart.h"
#include "evaporation/compoundevaporation.h"
#include "nucdata/compound.h"
#include "nucdata/proj.h"
#include "nucdata/tables/nuclidedatabase.h"
#include "nucdata/targetmaterial.h"
#include "reactions/fusion/partialwaves.h"
#include "reactions/fusion/targetslices.h"
#include "reactions/reactionnew.h"

namespace {

// Groups up to the last wave that makes a compound nucleus. They are the same at every beam energy.
constexpr double GroupCount = 16;

}    // namespace

void CompoundNuclei::Add(const ReactionNew& reaction, double crossSection_mb, const PartialWaves& waves)
{
    if (!(crossSection_mb > 0) || !(reaction.excitation > 0)) return;
    const int lastL = Options().UseVanishing ? std::min(reaction.lCritical, waves.LBfis0) : reaction.lCritical;
    const double step = std::max(lastL / GroupCount, 1.);

    // A wave between two groups goes to both, so that the mean angular momentum stays.
    const double all = waves.compound;
    std::vector<double> shares(static_cast<size_t>(waves.GetLastL() / step) + 2, 0);
    for (int L = 0; L <= waves.GetLastL() && all > 0; ++L) {
        const size_t below = static_cast<size_t>(L / step);
        const double share = waves.compoundByL[L] / all, upper = L / step - below;
        shares[below] += share * (1 - upper);
        shares[below + 1] += share * upper;
    }
    if (!(all > 0)) shares[0] = 1;

    // The faint ends of the distribution join their neighbours.
    while (shares.size() > 1 && shares.back() < 1e-4) {
        shares[shares.size() - 2] += shares.back();
        shares.pop_back();
    }
    const int Z = reaction.compound.GetZ(), N = reaction.compound.GetN();
    for (size_t i = 0; i < shares.size(); ++i) {
        if (!(shares[i] > 0)) continue;
        const auto isOf = [&](const SpinGroup& group) { return group.N == N && group.angularMomentum == i * step; };
        auto group = std::ranges::find_if(groups, isOf);
        if (group == groups.end()) group = groups.insert(group, {Z, N, i * step, {}});
        group->energies.push_back({reaction.excitation, crossSection_mb * shares[i]});
    }
}

AblationTask CompoundNuclei::MakeTask() const
{
    AblationTask task;
    task.crossSection_mb = 0;    // without groups nothing has fused
    if (!groups.empty()) task.initial = Celement(groups[0].Z, groups[0].N);
    task.spinGroups = groups;
    return task;
}

AblationTask MakeFusionInWindow(const ExcitedNucleus& window)
{
    ReactionNew reaction(TargetMaterial().GetMainIngredient());
    CompoundNuclei nuclei;
    for (const SampledEnergy& sample : SampleWindow(window)) {
        reaction.SetCMEnergy(sample.energy_MeV - reaction.q);
        nuclei.Add(reaction, window.crossSection_mb * sample.weight, ComputePartialWaves(reaction));
    }
    return nuclei.MakeTask();
}

double GetFissionBesideCompound(const PartialWaves& waves, double fissionAtRest)
{
    // Nuclei that part again are about as hot, and have lost the rotation. A heavy one fissions all the same.
    return waves.fastFission + waves.parting * fissionAtRest;
}

std::optional<FusionDecay> CalcFusionDecay(const ReactionNew& reaction, RunMonitor* monitor)
{
    if (!(reaction.excitation > 0)) return FusionDecay();
    std::array<CompoundDecay, 3> atRest{{{reaction.excitation, 1}}};
    if (!RunCompoundEvaporationAtDepths(reaction.compound, atRest, 0, 0, nullptr, monitor)) return std::nullopt;
    const PartialWaves waves = ComputePartialWaves(reaction);
    FusionDecay decay{waves.compound * atRest[0].fission_mb, waves.compound * atRest[0].breakup_mb};
    // Rotation adds to the fission.
    if (atRest[0].fission_mb < 0.99 && waves.compound > 0) {
        CompoundNuclei nuclei;
        nuclei.Add(reaction, waves.compound, waves);
        AblationTask task = nuclei.MakeTask();
        task.lastZ = std::max(reaction.compound.GetZ() - 12, 1);    // colder and lighter nuclei hardly fission
        const ManagementAbrationAblation run(task, monitor, GetCompoundDecaySettings());
        if (run.WasStopped()) return std::nullopt;
        decay = {run.GetTotalFission(), run.GetTotalBreakup()};
    }
    decay.fission += GetFissionBesideCompound(waves, atRest[0].fission_mb);
    return decay;
}

AblationTask MakeFusionInTarget()
{
    const Compound& target = TargetMaterial();
    const double atomShare = target.GetComponentFraction(target.GetMainIngredient());
    CompoundNuclei nuclei;
    ForEachFusionSlice([&](const ReactionNew& reaction, double capture_mb) {
        if (!(capture_mb > 0)) return;
        const PartialWaves waves = ComputePartialWaves(reaction);
        nuclei.Add(reaction, atomShare * capture_mb * waves.compound, waves);
    });
    return nuclei.MakeTask();
}

Celement FindHeaviestCompound()
{
    const std::vector<IsotopeShare> isotopes = ListIsotopes(TargetMaterial().GetCurrentIngredient());
    const auto neutrons = [](const IsotopeShare& isotope) { return isotope.nucleus.GetN(); };
    const Celement& heaviest = std::ranges::max_element(isotopes, {}, neutrons)->nucleus;
    return Celement(Projectile().GetZ() + heaviest.GetZ(), Projectile().GetN() + heaviest.GetN());
}
