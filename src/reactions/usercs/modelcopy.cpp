/*
 * Copies the kept results of the models into a list of user cross sections. There are two sources,
 * a run of the ablation model and the fission yields, and each finder returns null when its source
 * has nothing usable, so the copy takes whatever is there.
 */
#include "reactions/usercs/modelcopy.h"

#include "evaporation/abrasionablation.h"
#include "evaporation/fissioncompare.h"
#include "nucdata/collision/csfile.h"
#include "platform/options.h"
#include "reactions/modelcrosssections.h"

namespace {

// The pointer is not owned, and renewing the results may replace the run, so callers ask again
// instead of keeping it.
const ManagementAbrationAblation* FindRun()
{
    const int mechanism = Options().mechanism;
    if (mechanism > Mechanism::FusionResidue) return nullptr;
    const CachedAblation& kept = mechanism == Mechanism::Fragmentation ? FragmentationRun() : FusionEvaporationRun();
    return kept.IsUsable() && kept.run->GetCount() > 0 ? kept.run.get() : nullptr;
}

FissionCS* FindYields()
{
    FissionCS* yields = GetKeptFissionYields();
    return yields && yields->GetYieldCount() > 0 ? yields : nullptr;
}

}    // namespace

bool HasModelResults() { return FindRun() || FindYields(); }

int CopyModelResults(CSfile& list)
{
    // Residues of fusion also follow the thickness of the target; asking for one renews them.
    if (Options().mechanism == Mechanism::FusionResidue && FindRun()) {
        // A copy, since the call below may replace the results from which it comes.
        const Celement lightest = FindRun()->GetResults().back();
        FusionResidueCrossSection(nullptr, lightest.GetZ(), lightest.GetA());
    }

    int leftOut = 0;
    const auto copy = [&](int Z, int N, double value_mb) {
        leftOut += list.SetEntry(Celement(Z, N), value_mb, 0, Options().mechanism) < 0;
    };
    // Mind the order of arguments: GetCrossSection takes A before Z, copy takes Z and N.
    if (const ManagementAbrationAblation* run = FindRun())
        for (const AbraAbla& result : run->GetResults())
            if (result.GetZ() > 0)
                copy(result.GetZ(), result.GetN(), run->GetCrossSection(result.GetA(), result.GetZ()));
    if (FissionCS* yields = FindYields()) {
        const Celement& fissile = yields->GetFissileNucleus();
        // Leaves at least two protons and two neutrons to each partner: for Z = 92, N = 144 this
        // runs to Z = 90, N = 142.
        for (int N = 2; N <= fissile.GetN() - 2; ++N)
            for (int Z = 2; Z <= fissile.GetZ() - 2; ++Z)
                if (const double value_mb = yields->GetYield(Z, N); value_mb > 0) copy(Z, N, value_mb);
    }
    return leftOut;
}
