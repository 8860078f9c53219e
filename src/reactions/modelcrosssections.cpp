/*
 * Answers cross-section queries from kept model runs and starts a run only when the kept one
 * cannot serve. Fragmentation and fusion residues share one path: the kept run is checked, the
 * user may be asked how far down to go, and the new run replaces the old one before the value is
 * read. Fusion-fission keeps its yields beside a record of the settings they belong to. A stop
 * during any of these runs gives 0 and raises escapeRequested in the shared range settings, so
 * that a caller's loop can end.
 */
#include "reactions/modelcrosssections.h"

#include <algorithm>
#include <utility>

#include "evaporation/abrasionablation.h"
#include "evaporation/compoundevaporation.h"
#include "evaporation/fissioncompare.h"
#include "nucdata/collision/csfile.h"
#include "nucdata/collision/fusioncompound.h"
#include "nucdata/compound.h"
#include "nucdata/proj.h"
#include "nucdata/tables/nuclidedatabase.h"
#include "nucdata/targetmaterial.h"
#include "platform/novalue.h"
#include "platform/options.h"
#include "platform/user.h"
#include "reactions/fusion/compoundnuclei.h"
#include "reactions/fusion/targetslices.h"
#include "reactions/fusiondepths.h"
#include "reactions/secondaryreactions.h"

AblationRange& AblationRangeSettings()
{
    static AblationRange range;
    return range;
}

namespace {

// Whether to start a run for this nucleus, and in the range settings down to which element.
AblationRange::Answer AskForRun(User* owner, const Celement& nucleus)
{
    using Answer = AblationRange::Answer;
    AblationRange& range = AblationRangeSettings();
    if (range.unattended) {
        range.minimumZ = range.lastZ;
        return Answer::Calculate;
    }
    if (range.promptMode == AblationRange::Refused) return Answer::Cancel;
    if (range.promptMode == AblationRange::Calculate || !range.question || !owner) return Answer::Calculate;

    const Answer answer = range.question(*owner, nucleus, range);
    const bool accepted = answer == Answer::Calculate;
    // A typed value counts as not accepted too: it raises the flag, and under AskOnce it leads to
    // Refused, after which further calls get Cancel without a question.
    if (!accepted) range.escapeRequested = true;
    if (range.promptMode == AblationRange::AskOnce)
        range.promptMode = accepted ? AblationRange::Calculate : AblationRange::Refused;
    return answer;
}

// From the kept run of one mechanism, which is made when it is missing, outdated or does not reach down to this element.
double GetFromRun(CachedAblation& cache, int& lowestZ, User* owner, int z, int a, const char* title,
                  AblationTask (*makeTask)())
{
    if (z < 1 || a < z) return 0;
    // A run covers the elements from lowestZ upwards. The comparison means something only while
    // the cache is usable, since lowestZ outlives a run that was dropped.
    if (!cache.IsUsable() || z < lowestZ) {
        const Celement nucleus(z, a - z);
        const AblationRange::Answer answer = AskForRun(owner, nucleus);
        if (answer == AblationRange::Answer::ValueTyped)
            return std::max(UserCrossSections().GetCrossSection(nucleus, Options().mechanism), 0.);
        if (answer == AblationRange::Answer::Cancel) return 0;

        const std::unique_ptr<RunMonitor> monitor = owner ? owner->Watch(title) : nullptr;
        // The task is made only now, because making the one for fusion also sets the shared
        // compound nucleus.
        AblationTask task = makeTask();
        // The run reaches at least the element asked for and never goes below hydrogen: with z =
        // 30, an answer of 20 gives 20, an answer of 40 gives 30 and an answer of 0 gives 1.
        task.lastZ = std::max(std::min(AblationRangeSettings().minimumZ, z), 1);
        auto run = std::make_unique<ManagementAbrationAblation>(task, monitor.get());
        // An incomplete run is not kept and the old one goes with it, so no later query reads from
        // either.
        if (run->WasStopped()) {
            cache.run.reset();
            AblationRangeSettings().escapeRequested = true;
            return 0;
        }
        cache.Keep(std::move(run));
        lowestZ = task.lastZ;
    }
    return cache.run->GetCrossSection(a, z);
}

AblationTask MakeFragmentation()
{
    AblationTask task;
    task.mode = AblationMode::Fragmentation;
    task.initial = Projectile();
    return task;
}

AblationTask MakeFusionEvaporation()
{
    FusionCompound().Set(Projectile(), TargetMaterial());
    return MakeFusionInTarget();
}

// Of each isotope the mean of the compound nuclei over the target fissions. False when the user stopped it.
bool CalculateFusionFission(std::unique_ptr<FissionCS>& yields, RunMonitor* monitor)
{
    const Compound& target = TargetMaterial();
    FusionCompound().Set(Projectile(), target);
    if (!DecayCompoundOverTarget(monitor)) return false;
    yields = std::make_unique<FissionCS>(FusionCompound(), Mechanism::FusionFission);
    yields->SetExcitationEnergy(GetTargetDepthAverage(11));
    // Cross sections count per atom of the whole target, so those of the main ingredient are
    // scaled by its share of the atoms: 400 mb at a share of 0.5 enter as 200 mb.
    const double atomShare = target.GetComponentFraction(target.GetMainIngredient());
    yields->SetCrossSection(atomShare * GetTargetDepthAverage(1));
    std::vector<FissileNucleus> nuclei;
    for (const auto& [isotope, share] : ListIsotopes(target.GetCurrentIngredient())) {
        const int N = isotope.GetN();
        // Each target isotope makes its own compound nucleus, with the same Z but another N: 48Ca
        // on 208Pb gives Z = 20 + 82 = 102 and N = 28 + 126 = 154.
        const Celement compound(FusionCompound().GetZ(), Projectile().GetN() + N);
        nuclei.emplace_back(compound, atomShare * GetTargetDepthAverage(1, N), GetTargetDepthAverage(11, N));
    }
    yields->SetNuclei(std::move(nuclei));
    return yields->ComputeZNYields(2, 200, monitor);
}

}    // namespace

void ForgetModelRuns()
{
    ClearAblationRuns();
    for (int mechanism = Mechanism::FusionFission; mechanism <= Mechanism::AbrasionFissionHigh; ++mechanism)
        FissionYieldModels(mechanism).yields.reset();
    ForgetFusionDecays();
    for (const SecondaryTable table : {SecondaryTable::Ordinary, SecondaryTable::Scan}) SecondaryReactionMemory(table).Clear();
}

double AbrasionAblationCrossSection(User* owner, int z, int a)
{
    static int lowestZ = 0;
    // No run is needed to know that a projectile gains no nucleons.
    if (z > Projectile().GetZ() || a - z > Projectile().GetN()) return 0;
    return GetFromRun(FragmentationRun(), lowestZ, owner, z, a, "Abrasion-ablation", &MakeFragmentation);
}

double FusionResidueCrossSection(User* owner, int z, int a)
{
    static int lowestZ = 0;
    return GetFromRun(FusionEvaporationRun(), lowestZ, owner, z, a, "Evaporation after fusion", &MakeFusionEvaporation);
}

// The mass number comes before the element here, the reverse of the two functions above. The
// result is 0 unless fusion-fission is the chosen mechanism.
double FissionCrossSectionFusion(int a, int z, bool initial, User* owner)
{
    if (z <= 1 || a <= z || Options().mechanism != Mechanism::FusionFission) return 0;
    CachedFission& model = FissionYieldModels(Mechanism::FusionFission);
    if (!model.yields || !model.settings.IsUpToDate(nullptr, false)) {
        const std::unique_ptr<RunMonitor> monitor = owner ? owner->Watch("Fusion-Fission") : nullptr;
        if (!CalculateFusionFission(model.yields, monitor.get())) {
            model.yields.reset();
            AblationRangeSettings().escapeRequested = true;
            return 0;
        }
        // Stored only after a complete calculation, so that the settings describe the yields kept
        // beside them.
        model.settings.Store();
    }
    return initial ? model.yields->GetExcitedYield(z, a - z) : model.yields->GetYield(z, a - z);
}

bool DecayCompoundAtTargetDepths(RunMonitor* monitor)
{
    CalcFusionAtTargetDepths();
    auto& depths = FusionDepthTable();
    std::array<CompoundDecay, 3> decay;
    for (int i = 0; i < 3; ++i) {
        decay[i].excitation_MeV = std::max(depths[i].excitation_MeV, 0.);
        decay[i].crossSection_mb = depths[i].fusion_mb;
    }
    const C_fusion_compound compound(Projectile(), TargetMaterial());
    // The results go back into the table after a full run only; when stopped, nothing is copied.
    if (!RunCompoundEvaporationAtDepths(compound, decay, 2, 0, nullptr, monitor)) return false;
    for (int i = 0; i < 3; ++i) {
        depths[i].breakup_mb = decay[i].breakup_mb;
        depths[i].firstChanceFission_mb = decay[i].firstChanceFission_mb;
        depths[i].fission_mb = decay[i].fission_mb;
        depths[i].decaySum_mb = decay[i].sum_mb;
    }
    return true;
}
