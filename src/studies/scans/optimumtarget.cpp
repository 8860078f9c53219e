#include "studies/scans/optimumtarget.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_optic.h"
#include "beamline/calcblock.h"
#include "beamline/optics/lineoptics.h"
#include "evaporation/fissioncompare.h"
#include "nucdata/matter/chargestates.h"
#include "platform/mechanismset.h"
#include "platform/options.h"
#include "platform/user.h"
#include "plotdata/grid.h"
#include "reactions/secondaryreactions.h"
#include "studies/scans/lossfactors.h"
#include "studies/scans/scanrun.h"
#include "transport/area.h"
#include "transport/captions.h"
#include "transport/chargesearch.h"
#include "transport/registry.h"
#include "transport/transmission.h"

#include <algorithm>

using enum OptimumTarget::Quantity;

namespace {

constexpr double SteepestAngle_deg = 75;
constexpr double LeastUnstopped_percent = 3.4;    // a target that lets less through is of no use, nor is a thicker one

// Fission yields take long and change little with the thickness: if that is wanted, those of the first point serve for
// all. Otherwise each point has its own, however close it is to the one before. After fusion they always follow the
// thickness: there the mean cross section changes severalfold with it.
class FrozenFissionYields {
public:
    explicit FrozenFissionYields(bool wanted) : wanted(wanted) {}
    ~FrozenFissionYields()
    {
        if (frozen) SetRecalculation(true);
        Forget();
    }
    void FollowTarget() const
    {
        if (!wanted) Forget();
    }
    void Freeze()
    {
        if (wanted && !std::exchange(frozen, true)) SetRecalculation(false);
    }

private:
    static void Forget()    // those of abrasion-fission depend on the beam alone
    {
        if (IsMechanismEnabled(Mechanism::CoulombFission))
            FissionYieldModels(Mechanism::CoulombFission).yields.reset();
    }
    static void SetRecalculation(bool on)
    {
        for (const int mechanism : ListEnabledMechanisms())
            if (mechanism == Mechanism::CoulombFission || Mechanism::IsAbrasionFission(mechanism))
                FissionYieldModels(mechanism).settings.SetRecalcFlag(on);
    }
    bool wanted, frozen = false;
};

class TargetScan {
public:
    TargetScan(OptimumTarget& scan, RunMonitor& monitor)
        : scan(scan),
          settings(scan.settings),
          table(scan.table),
          monitor(monitor),
          yields(!settings.choice.energyDependent && Options().mechanism != Mechanism::FusionFission)
    {
    }

    void Run()
    {
        Options().rateThreshold = 0;
        Options().SecondaryReactions = secondary;
        const int chargeStates = Options().chargeStatesOn;
        if (settings.choice.chargeSearch) UseBareIons();
        target.SetAngle(0);
        if (settings.kept) TuneAround(*settings.kept);

        const double useful_mgcm2 = CalcUsefulTargetThickness(Ccalc(SettingFragment()));
        const double low = settings.angleVaries ? 0 : 0.001 * useful_mgcm2;
        const double high = settings.angleVaries ? SteepestAngle_deg : 0.999 * useful_mgcm2;
        table = ScanTable(LinearGrid(low, high, GetScanIntervals()), QuantityCount);
        if (secondary) PrepareSecondaryTable(useful_mgcm2);
        scan.stopped = scan.stopped || !ForEachPoint(monitor, table.GetCount(),
                                                     [&](int i, RunMonitor& inner) { return CalcPoint(i, inner); });
        FindOptimum();

        Options().chargeStatesOn = chargeStates;
        if (!settings.choice.chargeSearch || scan.stopped || !HasValue(scan.optimum)) return;
        scan.bestCharges = SettingFragment();
        scan.bestChargesRate_pps = OptimizeChargeStates(nullptr, scan.bestCharges);
    }

private:
    static void UseBareIons()
    {
        Options().chargeStatesOn = 0;
        Creglage bare = SettingFragment();
        bare.SetAllCharges(bare.GetZ());
        UseAsSettingFragment(bare);
        ResultColumns().Rebuild();
    }

    void PrepareSecondaryTable(double useful_mgcm2)
    {
        BeginSecondaryReactionScan();
        if (!AreSecondaryReactionsPossible()) return;
        const Creglage& fragment = SettingFragment();
        target.SetThickness(useful_mgcm2, ThicknessUnit::MgCm2Path);
        scan.noPrimaryCrossSection = CalcProductionCrossSection(Ccalc(fragment)).target < 1e-98;
        scan.stopped = !ForEachPoint(monitor, 1, [&](int, RunMonitor& inner) {
            SecondaryReactionsInTarget(SecondaryReactionMemory(), inner, target, SecondaryProcedure::OptimumTarget,
                                       fragment);
            return !inner.StopRequested();
        });
    }

    void SetTarget(double x)
    {
        target = original;
        target.SetAngle(0);
        if (!settings.angleVaries) return target.SetThickness(x, ThicknessUnit::MgCm2Path);
        target.SetThickness(original.GetThicknessInUnit(ThicknessUnit::Micron), ThicknessUnit::Micron);
        target.SetAngle(x);
        if (Options().holdAngles) Blocks().Stripper().material.SetAngle(x);
    }

    bool Tune() const
    {
        if (!settings.kept) return TuneForSettingFragment() > 0;
        RecalculateOptics();
        return true;
    }

    bool CalcPoint(int i, RunMonitor& inner)
    {
        bool tuned = false;
        if (!tooThick) {
            SetTarget(table.x[i]);
            yields.FollowTarget();
            tuned = Tune();
            if (AblationRangeSettings().escapeRequested) return false;    // in the run of a model that it asked for
            tooThick = tuned && !settings.kept && lastTuned && lastTuned->GetBrho() <= 1e-5;
        }
        ClearCalculatedNuclei();
        if (tuned && !tooThick) {
            if (!TransmitSettingFragment(inner)) return false;
            yields.Freeze();
        }
        const Ccalc* const entry = FindMainEntry(SettingFragment());
        tooThick |= entry && 100 * GetUnstoppedBehindStripper(*entry) < LeastUnstopped_percent;

        for (std::vector<double>& quantity : table.y) quantity[i] = 0;
        if (tooThick) return true;
        if (entry) ReadPoint(i, *entry);
        table.y[FirstBrho][i] = GetFirstTunedSetting();
        table.y[LastBrho][i] = lastTuned ? lastTuned->GetBrho() : 0;
        return true;
    }

    void ReadPoint(int i, const Ccalc& record)
    {
        const auto put = [&](int quantity, double value) { table.y[quantity][i] = value; };
        put(Energy, record.Get(ColEnergyAfterTarget));
        put(EnergySpread, record.Get(ColEnergyDeviation));
        if (record.GetMechanism() == Options().mechanism) put(CrossSection, record.Get(ColCrossSectionTarget));

        // The strongest charge state has a share that falls as their distribution widens.
        double share = 1;
        if (settings.choice.chargeSearch) {
            double width = 0;
            CalcMeanChargeAndWidth(SettingFragment(), record.Get(ColEnergyAfterTarget), target, width);
            share = 1 / std::max(width, 0.5);
        }
        const RateSum own = SumRates(SettingFragment(), RateOf::MainReaction),
                      all = SumRates(SettingFragment(), RateOf::Nucleus);
        const LossFactors toMagnets = MultiplyLossFactors(record, Blocks().First(), lastTuned);
        const LossFactors toEnd = MultiplyLossFactors(record, Blocks().First(), FindLastOpticalInUse());
        const double gain = secondary ? toMagnets.secondaryReactions : 1;
        if (secondary) put(SettingSecondary, share * own.total_pps), put(AllSecondary, share * all.total_pps);
        if (!scan.noPrimaryCrossSection) put(Setting, share * own.primary_pps), put(All, share * all.primary_pps);

        put(XAngle, 100 * toMagnets.xAngle);
        put(YAngle, 100 * toMagnets.yAngle);
        put(XSpace, 100 * toEnd.xSpace);
        put(YSpace, 100 * toEnd.ySpace);
        put(Dead, 100 * GetUnstoppedBehindStripper(record));
        put(React, 100 * toMagnets.unreacted);
        put(Second, 100 * gain);
    }

    void SmoothRates()
    {
        bool logarithms = false;
        for (const int rate : {Setting, All})
            if (table.GetMax(rate) > 0) table.Smooth(rate, logarithms = true);
        if (secondary)
            for (const int rate : {SettingSecondary, AllSecondary}) table.Smooth(rate, logarithms);
    }

    // The best target of a slow beam or for a kept magnet may lie within one step.
    void FindNarrowPeak()
    {
        const int before = table.GetCount();
        scan.stopped |= !ResolveNarrowPeak(table, scan.searched, monitor, [&](int i, RunMonitor& inner) {
            tooThick = false;
            return CalcPoint(i, inner);
        });
        if (table.GetCount() > before) scan.optimum = table.x[table.FindBest(scan.searched)];
    }

    void FindOptimum()
    {
        for (const int rate : {Setting, All, SettingSecondary, AllSecondary})
            table.y[rate][0] =
                table.y[rate][1] > 0 ? std::max(table.y[rate][0], 0.001 * table.y[rate][1]) : table.y[rate][0];
        if (Options().optimalTargetSmoothing && !scan.stopped) SmoothRates();

        int& searched = scan.searched = std::clamp(Options().optimalTargetMode, 0, 3);
        if (!secondary) searched %= 2;
        else if (searched < OptimumTarget::SettingSecondary && !(table.GetMax(searched) > 0)) searched += 2;
        // Of some fragments nothing arrives with the charges set, or by the main reaction.
        if (searched % 2 == 0 && !(table.GetMax(searched) > 0)) ++searched;
        scan.optimum = table.FindOptimum(searched);
        if (HasValue(scan.optimum) && !Options().optimalTargetSmoothing && !scan.stopped) FindNarrowPeak();

        if (HasValue(scan.optimum)) {
            SetTarget(scan.optimum);
            target.SetThickness(target.GetThicknessInUnit(original.GetUnit()), original.GetUnit());
        } else {
            target = original;
        }
        if (!scan.stopped) Tune();
        scan.target = target;
        scan.stripper = Blocks().Stripper().material;
        scan.captions[0] = GetSettingsCaption(CaptionLine::SetUp, true);
        scan.captions[1] = GetSettingsCaption(CaptionLine::Acceptance, true);
    }

    OptimumTarget& scan;
    const OptimumTargetSettings& settings;
    ScanTable& table;
    RunMonitor& monitor;
    FrozenFissionYields yields;
    const bool secondary = settings.choice.secondaryReactions;
    Compound& target = Blocks().Target().material;
    const Compound original = target;
    const BLOCK_Optic* const lastTuned = static_cast<BLOCK_Optic*>(FindLastTunedInUse());
    bool tooThick = false;    // from here on
};

}  // namespace

OptimumTarget FindOptimumTarget(const OptimumTargetSettings& settings, RunMonitor& monitor)
{
    OptimumTarget scan;
    scan.settings = settings;
    const ScanRun run(settings.fragment, AblationRange::Calculate);
    AblationRangeSettings().minimumZ = settings.fragment.GetZ();    // lighter elements are not needed
    TargetScan(scan, monitor).Run();
    return scan;
}
