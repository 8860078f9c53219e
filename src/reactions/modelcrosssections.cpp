#include "reactions/modelcrosssections.h"

#include <algorithm>

#include "evaporation/abrasionablation.h"
#include "evaporation/compoundevaporation.h"
#include "evaporation/fissioncompare.h"
#include "nucdata/compound.h"
#include "nucdata/csfile.h"
#include "nucdata/fusioncompound.h"
#include "nucdata/proj.h"
#include "nucdata/targetmaterial.h"
#include "platform/novalue.h"
#include "platform/options.h"
#include "platform/user.h"
#include "reactions/fusiondepths.h"

AblationRange& AblationRangeSettings()
{
    static AblationRange range;
    return range;
}

bool& QuickCrossSection()
{
    static bool quick = false;
    return quick;
}

namespace {

// The kept run of one mechanism, made when it is missing, outdated or does not reach down to this element. Null when the
// user refused it; typed is then the cross section that he gave instead.
const ManagementAbrationAblation* GetRun(CachedAblation& cache, int& lowestZ, User* owner, const Celement& nucleus,
                                         const char* title, double& typed, AblationTask (*makeTask)())
{
    typed = 0;
    if (cache.IsUsable() && nucleus.GetZ() >= lowestZ) return cache.run.get();

    AblationRange& range = AblationRangeSettings();
    if (range.unattended) {
        range.minimumZ = range.lastZ;
    } else if (range.promptMode == AblationRange::Refused) {
        return nullptr;
    } else if (range.promptMode != AblationRange::Calculate && range.question && owner) {
        const AblationRange::Answer answer = range.question(*owner, nucleus, range);
        if (answer != AblationRange::Answer::Calculate) {
            range.escapeRequested = true;
            if (range.promptMode == AblationRange::AskOnce) range.promptMode = AblationRange::Refused;
            if (answer == AblationRange::Answer::ValueTyped)
                typed = std::max(UserCrossSections().GetCrossSection(nucleus, Options().mechanism), 0.);
            return nullptr;
        }
        if (range.promptMode == AblationRange::AskOnce) range.promptMode = AblationRange::Calculate;
    }

    const int lastZ = std::max(std::min(range.minimumZ, nucleus.GetZ()), 1);
    const std::unique_ptr<RunMonitor> monitor = owner ? owner->Watch(title) : nullptr;
    AblationTask task = makeTask();
    task.lastZ = lastZ;
    cache.run = std::make_unique<ManagementAbrationAblation>(task, monitor.get());
    if (cache.run->WasStopped()) {
        cache.run.reset();
        range.escapeRequested = true;
        return nullptr;
    }
    cache.settings.Store();
    lowestZ = lastZ;
    return cache.run.get();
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
    CalcFusionAtTargetDepths();
    const auto& depths = FusionDepthTable();
    AblationTask task;
    task.mode = AblationMode::ExcitedNucleus;
    C_fusion_compound& compound = FusionCompound();
    compound.Set(Projectile(), TargetMaterial());
    task.initial = compound;

    // Between the energies at the front and at the back of the target; behind the depth where the beam falls below the
    // barrier nothing fuses any more, and the cross section grows from there.
    task.shape = WindowShape::Rectangle;
    task.upper_MeV = std::max(depths[0].excitation_MeV, 0.);
    task.lower_MeV = std::max(depths[2].excitation_MeV, 0.);
    const double atBarrier = compound.GetBarrierHeight() + compound.GetQValue();
    if (depths[2].eCm_MeV < compound.GetBarrierHeight() && atBarrier > task.lower_MeV && atBarrier < task.upper_MeV) {
        task.lower_MeV = atBarrier;
        task.shape = WindowShape::RisingTriangle;
    }
    if (task.upper_MeV - task.lower_MeV < 0.2) {
        const double middle = (task.upper_MeV + task.lower_MeV) / 2;
        task.lower_MeV = std::max(middle - 0.1, 0.);
        task.upper_MeV = middle + 0.1;
        task.shape = WindowShape::Rectangle;
    }
    task.crossSection_mb = std::max((depths[0].fusion_mb + 2 * depths[1].fusion_mb + depths[2].fusion_mb) / 4, 1e-12);
    return task;
}

}    // namespace

double AbrasionAblationCrossSection(User* owner, int z, int a)
{
    static int lowestZ = 0;
    if (z < 1 || a < z) return 0;
    double typed;
    const auto* run = GetRun(FragmentationRun(), lowestZ, owner, Celement(z, a - z), "Abrasion-ablation", typed,
                             &MakeFragmentation);
    return run ? run->GetCrossSection(a, z) : typed;
}

double FusionResidueCrossSection(User* owner, int z, int a)
{
    static int lowestZ = 0;
    static double thickness_mgcm2 = 0;
    static FusionOptions options;
    if (z < 1 || a < z) return 0;
    // The energies of the compound nuclei follow the thickness, their number the fusion model.
    const FusionOptions& present = Options();
    const double presentThickness = TargetMaterial().GetEntry3();
    if (thickness_mgcm2 != presentThickness || !(options == present)) FusionEvaporationRun().run.reset();
    thickness_mgcm2 = presentThickness;
    options = present;
    double typed;
    const auto* run = GetRun(FusionEvaporationRun(), lowestZ, owner, Celement(z, a - z), "Evaporation after fusion", typed,
                             &MakeFusionEvaporation);
    return run ? run->GetCrossSection(a, z) : typed;
}

double FissionCrossSectionFusion(int a, int z, bool initial, User* owner)
{
    if (z <= 1 || a <= z || Options().mechanism != Mechanism::FusionFission) return 0;
    CachedFission& model = FissionYieldModels(Mechanism::FusionFission);
    if (!model.yields || !model.settings.IsUpToDate(nullptr, false)) {
        const std::unique_ptr<RunMonitor> monitor = owner ? owner->Watch("Fusion-Fission") : nullptr;
        CalcFusionAtTargetDepths();
        auto& depths = FusionDepthTable();
        std::array<CompoundDecay, 3> decay;
        for (int i = 0; i < 3; ++i) {
            decay[i].excitation_MeV = std::max(depths[i].excitation_MeV, 0.);
            decay[i].crossSection_mb = depths[i].fusion_mb;
        }
        FusionCompound().Set(Projectile(), TargetMaterial());
        bool finished = RunCompoundEvaporationAtDepths(FusionCompound(), decay, 2, 0, nullptr, monitor.get());
        if (finished) {
            for (int i = 0; i < 3; ++i) {
                depths[i].breakup_mb = decay[i].breakup_mb;
                depths[i].firstChanceFission_mb = decay[i].firstChanceFission_mb;
                depths[i].fission_mb = decay[i].fission_mb;
                depths[i].decaySum_mb = decay[i].sum_mb;
            }
            model.yields = std::make_unique<FissionCS>(FusionCompound(), Mechanism::FusionFission);
            model.yields->SetExcitationEnergy(GetTargetDepthAverage(11));
            model.yields->SetCrossSection(GetTargetDepthAverage(1));
            finished = model.yields->ComputeZNYields(2, 200, monitor.get());
        }
        if (!finished) {
            model.yields.reset();
            AblationRangeSettings().escapeRequested = true;
            return 0;
        }
        model.settings.Store();
    }
    return initial ? model.yields->GetExcitedYield(z, a - z) : model.yields->GetYield(z, a - z);
}
