#include "transport/area.h"

#include "beamline/blocks/block_compound.h"
#include "nucdata/collision/fusioncompound.h"
#include "nucdata/proj.h"
#include "nucdata/tables/isotopemap.h"
#include "nucdata/targetmaterial.h"
#include "platform/mechanismset.h"
#include "platform/options.h"
#include "platform/user.h"
#include "reactions/fusion/compoundnuclei.h"
#include "reactions/modelcrosssections.h"
#include "reactions/secondaryreactions.h"
#include "transport/registry.h"
#include "transport/temporarily.h"
#include "transport/transmission.h"

#include <algorithm>

namespace {

// One mechanism after the other stores what it finds. Of a nucleus that was stopped on the way some charge states are
// missing, and its rate would look like a small one, so it is forgotten.
bool CalcByMechanism(int mechanism, RunMonitor& monitor)
{
    const Temporarily<int> other(Options().mechanism, mechanism);
    if (CalcNucleusTransmission(monitor) && !AblationRangeSettings().escapeRequested) return true;
    AblationRangeSettings().escapeRequested = false;
    RemoveCalculatedNucleus(CurrentNucleus());
    return false;
}

// Materials down the line that make new nuclei.
int CountProductionTargets() { return std::min(GetChargeChangeIndex(nullptr) - 1, 3); }

bool IsFromDocument(const Celement& nucleus, int mechanism = -1)
{
    return std::ranges::any_of(CalculatedNuclei().nuclei, [&](const Ccalc& entry) {
        return entry.fromDocument && entry.IsSameNucleus(nucleus) && (mechanism < 0 || entry.GetMechanism() == mechanism);
    });
}

// The table holds nuclei that exist and are lighter than the beam.
bool KnowsSecondaryReactions(const Celement& highest, const Celement& lowest)
{
    Base_SR& memory = SecondaryReactionMemory();
    const Cproj& beam = Projectile();
    for (int Z = lowest.GetZ(); Z <= std::min(highest.GetZ(), beam.GetZ()); ++Z)
        for (int N = lowest.GetN(); N <= std::min(highest.GetN(), beam.GetN()); ++N) {
            const Celement nucleus(Z, N);
            if (GetIsotopeCode(nucleus) >= 1 && !nucleus.IsSameNucleus(beam) && memory.FindNucleus(nucleus) < 0)
                return false;
        }
    return true;
}

// The gauge shows how far the whole run is, also while a nucleus reports its charge states.
struct ShareMonitor : RunMonitor {
    explicit ShareMonitor(RunMonitor& run) : run(run) {}
    void Report(double percent, const std::string& what) override { run.Report((100 * done + percent) / total, what); }
    bool StopRequested() override { return run.StopRequested(); }

    RunMonitor& run;
    int done = 0, total = 0;    // nuclei
};

}    // namespace

std::vector<int> ListReactionsOf(const Celement& nucleus)
{
    std::vector<int> reactions = ListEnabledMechanisms();
    const int own = ReactionOf(nucleus), main = Options().mechanism;
    if (!nucleus.IsBeam() || own == Mechanism::Isol) return reactions;
    if (own == main) return {own};
    std::erase(reactions, own);
    reactions.insert(reactions.begin(), own);
    return reactions;
}

Celement GetHeaviestProduct()
{
    if (!Mechanism::SharesTargetNucleons(Options().mechanism)) return Projectile();
    return FindHeaviestCompound();
}

Celement GetTopOfAllNuclei()
{
    const Celement top = GetHeaviestProduct();
    const bool picksUp = Options().mechanism == Mechanism::Fragmentation;    // a little
    return picksUp ? Celement(top.GetZ() + 1, top.GetN() + 2) : top;
}

FragmentRect GetProductRange()
{
    const Celement top = GetHeaviestProduct();
    if (Options().mechanism != Mechanism::FusionResidue) return {1, 0, top.GetZ(), top.GetN()};
    // A nucleon that evaporates takes 4 MeV or more along, also in an alpha particle.
    const C_fusion_compound compound(Projectile(), TargetMaterial());
    const int nucleons = std::max(int(compound.GetExcitationEnergy() / 4), 1);
    return {top.GetZ() - nucleons / 2, compound.GetN() - nucleons, top.GetZ(), top.GetN()};
}

bool CalcPreparedNucleus(RunMonitor& monitor)
{
    const Creglage& nucleus = CurrentNucleus();
    const int main = Options().mechanism;
    for (const int i : ListReactionsOf(nucleus)) {
        // The calculation of one abrasion-fission region takes the others with it.
        if (Mechanism::IsAbrasionFission(main) && Mechanism::IsAbrasionFission(i) && i != main) continue;
        if (!CalcByMechanism(i, monitor)) return false;
    }
    for (int t = 0; t < CountProductionTargets(); ++t) {
        D2calc* product = FindD2calcForNucleus(CalculatedNuclei().productionTargets[t].products, nucleus);
        const int itsMechanism = MechanismSecondaryTarget + t;
        if (!product || IsFromDocument(nucleus, itsMechanism)) continue;    // which knew all that make it
        if (!product->HasRate() && RemoveCalculatedNucleus(nucleus, itsMechanism) > 0) UpdateTotals(nucleus);
        if (product->SumRate() == 0) continue;
        if (!CalcByMechanism(itsMechanism, monitor)) return false;
        product->KeepRate();
    }
    return true;
}

bool AreSecondaryReactionsPossible()
{
    const int mechanism = Options().mechanism;
    return mechanism == Mechanism::Fragmentation ||
           (mechanism >= Mechanism::FusionFission && mechanism <= Mechanism::AbrasionFissionHigh);
}

bool PrepareSecondaryReactions(const Celement& highest, Celement lowest, RunMonitor& monitor, const AreaHooks& hooks)
{
    AblationRangeSettings().escapeRequested = false;
    const Compound& target = Blocks().Target().material;
    SecondaryReactionMemory().Refresh();    // a further mechanism reads it also where the main one has none
    if (!AreSecondaryReactionsPossible() || !Options().SecondaryReactions || !(target.GetEntry3() > 0)) return true;
    if (KnowsSecondaryReactions(highest, lowest)) return true;
    if (!hooks.chooseRange(lowest)) return false;
    const SecondaryProcedure all = SecondaryProcedure::AllCoefficients;
    return SecondaryReactionsInTarget(SecondaryReactionMemory(), monitor, target, all, lowest) > 0;
}

bool CalcNucleusAllMechanisms(RunMonitor& monitor, const AreaHooks& hooks)
{
    const Celement nucleus = CurrentNucleus();
    return PrepareSecondaryReactions(nucleus, nucleus, monitor, hooks) && CalcPreparedNucleus(monitor);
}

AreaEnding CalcArea(const Celement& highest, const Celement& lowest, RunMonitor& monitor, const AreaHooks& hooks)
{
    const int highZ = highest.GetZ(), highN = highest.GetN(), lowZ = std::max(lowest.GetZ(), 1), lowN = lowest.GetN();
    Creglage& nucleus = CurrentNucleus();

    if (!PrepareSecondaryReactions(highest, Celement(lowZ, lowN), monitor, hooks)) return AreaEnding::Refused;

    const Celement top = GetTopOfAllNuclei();
    const bool withParents = CountProductionTargets() > 0 && highZ >= top.GetZ() && highN >= top.GetN();
    ShareMonitor share{monitor};
    for (int Z = lowZ; Z <= highZ; ++Z)
        for (int N = lowN; N <= highN; ++N) share.total += GetIsotopeCodeZN(Z, N) >= 1;
    for (int Z = highZ; Z >= lowZ; --Z)
        for (int N = highN; N >= lowN; --N) {
            if (monitor.StopRequested() && hooks.confirmStop()) return AreaEnding::Stopped;
            nucleus.SetBareZN(Z, N);
            hooks.atNucleus(nucleus);
            if (GetIsotopeCodeZN(Z, N) < 1) continue;
            share.Report(0, nucleus.GetName());
            if (withParents && IsFromDocument(nucleus)) RemoveCalculatedNucleus(nucleus);
            // Stopped half way, a nucleus is done again when the user goes on.
            while (!CalcPreparedNucleus(share))
                if (hooks.confirmStop()) return AreaEnding::Stopped;
            ++share.done;
        }
    return AreaEnding::Finished;
}
