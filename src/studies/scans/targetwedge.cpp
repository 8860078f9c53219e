#include "studies/scans/targetwedge.h"

#include "beamline/blocks/block_optic.h"
#include "beamline/blocks/block_wedge.h"
#include "nucdata/proj.h"
#include "platform/mechanismset.h"
#include "platform/text.h"
#include "reactions/fusion/compoundnuclei.h"
#include "studies/scans/scanrun.h"
#include "transport/area.h"
#include "transport/captions.h"
#include "transport/chargesearch.h"
#include "transport/degrader/wedgeangles.h"
#include "transport/registry.h"
#include "transport/temporarily.h"
#include "transport/transmission.h"

#include <algorithm>
#include <cmath>

using enum TargetWedgeScan::Quantity;

namespace {

// A wedge whose thickness is scanned, or none.
class ScannedWedge {
public:
    explicit ScannedWedge(BLOCK_Wedge* wedge)
        : wedge(wedge), thickness_mgcm2(wedge ? wedge->GetThickness() : 0), angle_mrad(wedge ? wedge->GetAngle() : 0)
    {
    }
    void SetThickness(double value_mgcm2) const
    {
        if (wedge) wedge->SetThicknessParams(value_mgcm2, ThicknessUnit::MgCm2Path);
    }
    // Once the line is tuned; returns the angle in mrad, 0 for a wedge whose shape is the user's.
    double FollowWithAngle(bool scale)
    {
        if (!wedge || wedge->GetProfileMode() != WedgeProfile::Wedge || wedge->aim == ProfileAim::User) return 0;
        const double found_mrad = scale ? NoValue : CalcAngle();
        lacksSlits |= !scale && !HasValue(found_mrad);
        wedge->SetAngle(HasValue(found_mrad) ? found_mrad : ScaleAngle());
        return wedge->GetAngle();
    }
    BLOCK_Wedge* const wedge;
    bool lacksSlits = false;    // from which its angle would be calculated; it was scaled instead

private:
    double ScaleAngle() const
    {
        const bool follows = wedge->aim == ProfileAim::Achromatic && thickness_mgcm2 > 0;
        return follows ? angle_mrad * wedge->GetThickness() / thickness_mgcm2 : angle_mrad;
    }
    double CalcAngle() const
    {
        BLOCK_Wedge_Dlg data(*wedge);
        data.FindUpstreamSlitLimits();
        data.targetBlock = wedge->FindTargetBlock();
        return CalcDispersivePlaneOptics(data).For(wedge->aim);
    }
    const double thickness_mgcm2, angle_mrad;    // before the scan
};

BLOCK_Optic* FindKeptBlock(int number)
{
    BLOCK_Optic* block = number < 1 ? nullptr : FindTunedDownstream(&Blocks().Stripper());
    while (block && --number > 0) block = FindTunedDownstream(block->GetNextEnabled());
    return block;
}

class GridScan {
public:
    GridScan(TargetWedgeScan& scan, const TWOptimizationSettings& settings, const OptimalTargetChoice& choice)
        : scan(scan), settings(settings), choice(choice)
    {
    }

    void Run(RunMonitor& monitor)
    {
        LayOutGrids();
        FindRectangle();
        WriteCaptions();
        Options().SecondaryReactions = choice.secondaryReactions;
        if (choice.secondaryReactions) {
            BeginSecondaryReactionScan();
            const GridAxis& axis = scan.grids[Intensity].first;
            if (!twoWedges) target.SetThickness(axis.At(axis.points - 1), ThicknessUnit::MgCm2Path);
        }
        scan.stopped = !PrepareSecondaryReactions(highest, lowest, monitor) ||
                       !ForEachPoint(monitor, scan.grids[Intensity].GetCount(), [&](int cell, RunMonitor& inner) {
            return !SetUp(cell) || Calculate(cell, inner);
        });
        if (first.lacksSlits || second.lacksSlits)
            scan.captions[2] += "    Wedge angle scaled: without slits at the wedge it can't be calculated";
        if (!scan.stopped) RateAgainstTheBest();
    }

private:
    void LayOutGrids()
    {
        const TWOptimizationSettings& s = settings;
        const GridAxis ofTarget{s.firstMin, s.firstMax, s.T_N};
        const GridAxis ofFirst{s.widthMin, s.widthMax, first.wedge ? s.W_N : 1};
        const GridAxis ofSecond{s.secondMin, s.secondMax, second.wedge ? s.W2_N : 1};
        scan.grids.fill(twoWedges ? ScanGrid(ofFirst, ofSecond) : ScanGrid(ofTarget, ofFirst));
        scan.wedgeAngles_mrad.assign(scan.grids[Intensity].GetCount(), 0);
        scan.axisNames[0] = twoWedges ? "Wedge1" : "Target";
        scan.axisNames[1] = twoWedges ? "Wedge2" : "Wedge";
    }

    void FindRectangle()
    {
        Celement heaviest(Projectile().GetZ() + 2, Projectile().GetN() + 2);    // by pick-up
        if (std::ranges::any_of(ListEnabledMechanisms(), Mechanism::SharesTargetNucleons))
            heaviest = FindHeaviestCompound();
        const int Z = SettingFragment().GetZ(), N = SettingFragment().GetN();
        highest.Set(std::min(Z + settings.dP, std::max(heaviest.GetZ(), Z)),
                    std::min(N + settings.dN, std::max(heaviest.GetN(), N)));
        lowest.Set(std::max(Z - settings.dP, 1), std::min(std::max(N - settings.dN, 1), N));
        AblationRangeSettings().lastZ = lowest.GetZ();
    }

    void WriteCaptions()
    {
        const ScanGrid& grid = scan.grids[Intensity];
        scan.captions[0] = "T & W optimization: " + Projectile().GetTitle() + " +" + target.GetMainSymbol() + " -> " +
                           SettingFragment().GetName(choice.chargeSearch ? 10 : 14) +
                           (choice.chargeSearch ? " $optimization$" : "") + "    Config: " + GetConfigurationLetters();
        scan.captions[1] =
            Format("NofT=%d;  NofW=%d;      dP=%d;  dN=%d;      Weights: %.2f  %.2f  %.2f", grid.first.points,
                   grid.second.points, settings.dP, settings.dN, settings.coef[0], settings.coef[1], settings.coef[2]);
        scan.captions[2] =
            Format("dp/p=%.2f%%   SecReact: \"%s\"    Wedge: %s", CalcMomentumAcceptance(),
                   choice.secondaryReactions ? "on" : "off", first.wedge ? first.wedge->GetName().c_str() : "no");
        if (kept)
            AppendFormat(scan.captions[2], "    Keep values for the block: %s (%.4fTm)", kept->GetName().c_str(),
                         kept->GetBrho());
    }

    // False when the line cannot be set for the fragment.
    bool SetUp(int cell)
    {
        const double x = scan.grids[Intensity].GetFirst(cell), y = scan.grids[Intensity].GetSecond(cell);
        if (!twoWedges) target.SetThickness(x, ThicknessUnit::MgCm2Path);
        first.SetThickness(twoWedges ? x : y);
        second.SetThickness(y);
        if (choice.chargeSearch) {
            Creglage best = SettingFragment();
            if (OptimizeChargeStates(nullptr, best) <= Options().rateThreshold) return false;
            UseAsSettingFragment(best);
        }
        if (kept) TuneAround(*kept);
        else if (TuneForSettingFragment() < 0) return false;
        scan.wedgeAngles_mrad[cell] = first.FollowWithAngle(settings.WedgeAngle);
        second.FollowWithAngle(settings.WedgeAngle);
        return true;
    }

    // False when it was stopped.
    bool Calculate(int cell, RunMonitor& monitor)
    {
        ClearCalculatedNuclei();
        if (CalcArea(highest, lowest, monitor) != AreaEnding::Finished) return false;
        if (settings.PrimaryBeam && Options().mechanism != Mechanism::Isol) {
            const Temporarily<int> mechanism(Options().mechanism, Mechanism::Fragmentation);
            CurrentNucleus().SetBare(Projectile());
            if (!CalcNucleusTransmission(monitor)) return false;
        }
        const int entry = FindCalculatedElement(SettingFragment());
        const double rate_pps = entry < 0 ? 0 : CalculatedNuclei()[entry].Get(ColAllReactionsTotal);
        if (!(rate_pps > std::max(Options().rateThreshold, 1e-50) && rate_pps < 1e50)) return true;
        scan.grids[Intensity].Set(cell, rate_pps);
        scan.grids[Total].Set(cell, CalculatedNuclei().rateSum);
        scan.grids[Purity].Set(cell, rate_pps / CalculatedNuclei().rateSum);
        return true;
    }

    void RateAgainstTheBest()
    {
        for (int cell = 0; cell < scan.grids[Intensity].GetCount(); ++cell) {
            if (!HasValue(scan.grids[Intensity].values[cell])) continue;
            const double rate = scan.GetRelativeRate(cell), purity = scan.GetRelativePurity(cell);
            const double* const weight = settings.coef;
            scan.grids[Product].Set(cell, rate * purity);
            scan.grids[Combined].Set(cell, weight[0] * rate + weight[1] * purity + weight[2] * rate * purity);
        }
    }

    TargetWedgeScan& scan;
    const TWOptimizationSettings settings;
    const OptimalTargetChoice& choice;
    const bool twoWedges = settings.mode == 1;
    Compound& target = Blocks().Target().material;
    ScannedWedge first{FindWedge(settings.firstWedge)},
        second{twoWedges ? FindWedge(settings.secondWedge) : nullptr};
    BLOCK_Optic* const kept = FindKeptBlock(settings.keepValue);
    Celement highest, lowest;
};

}  // namespace

TargetWedgeScan ScanTargetAndWedge(const Creglage& fragment, const TWOptimizationSettings& settings,
                                   const OptimalTargetChoice& choice, RunMonitor& monitor)
{
    TargetWedgeScan scan;
    const ScanRun run(fragment);
    GridScan(scan, settings, choice).Run(monitor);
    return scan;
}

BLOCK_Wedge* FindWedge(int index)
{
    return index < 0 ? nullptr : static_cast<BLOCK_Wedge*>(FindEnabledBlockOfKind(BlockKind::Wedge, index + 1));
}

void ProposeThicknesses(TWOptimizationSettings& settings, const Creglage& fragment)
{
    const auto propose = [&](const Compound& material, double& low, double lowShare, double& high, double highShare) {
        const Temporarily<Compound> target(Blocks().Target().material, material);
        const double useful_mgcm2 = CalcUsefulTargetThickness(Ccalc(fragment));
        low = lowShare * useful_mgcm2;
        high = highShare * useful_mgcm2;
    };
    propose(Blocks().Target().material, settings.firstMin, 0.05, settings.firstMax, 0.8);
    if (const BLOCK_Wedge* wedge = FindWedge(settings.firstWedge))
        propose(wedge->material, settings.widthMin, 0.01, settings.widthMax, 0.7);
    if (const BLOCK_Wedge* wedge = FindWedge(settings.secondWedge))
        propose(wedge->material, settings.secondMin, 0.01, settings.secondMax, 0.7);
}

// ---------------------------------------------------------------- results

double TargetWedgeScan::GetRelativeRate(int cell) const
{
    return std::log10(10 * grids[Intensity].values[cell] / grids[Intensity].extremes.maxValue);
}

double TargetWedgeScan::GetRelativePurity(int cell) const
{
    return grids[Purity].values[cell] / grids[Purity].extremes.maxValue;
}

std::string TargetWedgeScan::MakeLog() const
{
    const int best = grids[Combined].extremes.maxIndex;
    if (best < 0) return "";
    const char *const firstName = axisNames[0].c_str(), *const secondName = axisNames[1].c_str();
    std::string log = Format("N\t%s       \t%s          \tRate        \tTotal        \tPurity       \tRateN       \t"
                             "PurityN      \tIP_N      \tCombined  \tWedgeAngle\n", firstName, secondName);
    const auto add = [&](const std::string& head, std::initializer_list<double> numbers) {
        log += head;
        for (const double number : numbers) AppendFormat(log, "\t%-10.3e", number);
    };
    const auto at = [&](Quantity quantity, int cell) { return grids[quantity].values[cell]; };
    for (int k = 0; k < grids[Intensity].GetCount(); ++k) {
        if (!HasValue(at(Intensity, k))) continue;
        add(std::to_string(k),
            {grids[Intensity].GetFirst(k), grids[Intensity].GetSecond(k), at(Intensity, k), at(Total, k), at(Purity, k),
             GetRelativeRate(k), GetRelativePurity(k), at(Product, k), at(Combined, k), wedgeAngles_mrad[k]});
        log += '\n';
    }
    log += "\n=============== statistics ==================\n\n";
    AppendFormat(log, "model    \tmaximum     \t%s    \t%s      \tindex\n", firstName, secondName);
    constexpr const char* names[] = {"Intensity", "Purity   ", "IP       ", "Combined "};
    for (const Quantity quantity : {Intensity, Purity, Product, Combined}) {
        const MinMaxTracker& extremes = grids[quantity].extremes;
        add(names[quantity], {extremes.maxValue, extremes.maxFirst, extremes.maxWidth});
        AppendFormat(log, "\t%d\n", extremes.maxIndex);
    }
    log += "\n\n=============== for combined plot ==================\n\nmodel    \tIntensity     \tPurity     \tIP\n";
    add("Combined ", {at(Intensity, best), at(Purity, best), at(Product, best)});
    return log + '\n';
}

Plot TargetWedgeScan::MakePlot(Quantity quantity) const
{
    constexpr const char* names[] = {"Intensity", "Purity", "log10(I)*P", "Combined", "Total Rate"};
    Plot plot{PlotKind::Chart, axisNames[0] + " & " + axisNames[1] + " plot: " + names[quantity],
              {captions[0], captions[1], captions[2]}};
    grids[quantity].AddPane(plot, axisNames[0] + " thickness (mg/cm2)", axisNames[1] + " thickness (mg/cm2)",
                            quantity == Total ? Scale::Log : Scale::Linear, grids[quantity].extremes.maxIndex, 0);
    return plot;
}
