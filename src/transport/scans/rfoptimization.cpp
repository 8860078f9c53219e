/*
 * Scans an RF separator over a grid of slit width against phase shift or slit centre, and looks
 * for the best rate and purity of the setting fragment. OptimizeRFSeparator works on the block it
 * is given and on the shared list of calculated nuclei, which it leaves empty. CalcPoint fills in
 * a point's rate and purity; the relative and combined figures follow in RateAgainstTheBest after
 * the last point, because they need the maxima of the whole grid. MakeLog and MakePlot only read
 * the result.
 */
#include "transport/scans/rfoptimization.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_rf.h"
#include "beamline/blocksnapshot.h"
#include "beamline/scans/separatorscan.h"
#include "nucdata/proj.h"
#include "platform/remainingtime.h"
#include "platform/text.h"
#include "transport/area.h"
#include "transport/captions.h"
#include "transport/registry.h"
#include "transport/temporarily.h"
#include "transport/transmission.h"

#include <algorithm>
#include <cmath>

using enum RFOptimization::Quantity;

namespace {

double GetStep(double low, double high, int points)
{
    const double step = (high - low) / std::max(points - 1, 1);
    // Equal or reversed limits give a step of 1, so the map cells still have a size. From 0 to 90
    // with 10 points the step is 90 / 9 = 10.
    return step < 1e-10 ? 1 : step;
}

// Rate and purity with the present settings; false when the user stopped it.
bool CalcPoint(RFOptimization::Point& point, const RFOptimization& scan, RunMonitor& monitor)
{
    ClearCalculatedNuclei();
    if (CalcArea(scan.highest, scan.lowest, monitor) != AreaEnding::Finished) return false;
    // The beam is added if the settings want it and the area did not contain it, so that its rate
    // can count in the sum that divides the purity.
    if (scan.settings.PrimaryBeam > 0 && FindCalculatedElement(Projectile()) < 0) {
        CurrentNucleus().SetBare(Projectile());
        if (!CalcNucleusAllMechanisms(monitor)) return false;
    }
    double rate_pps = 0;    // of all its charge states and mechanisms
    for (const Ccalc& record : CalculatedNuclei().nuclei)
        if (record.IsSameNucleus(SettingFragment())) rate_pps += record.Get(ColRate);
    // A rate outside these limits leaves the point without values, but the point still counts as
    // finished. The floor of 1e-50 also keeps zero away from the later log10.
    if (rate_pps > std::max(Options().rateThreshold, 1e-50) && rate_pps < 1e50) {
        point.values[Intensity] = rate_pps;
        point.values[Purity] = rate_pps / CalculatedNuclei().rateSum;
    }
    return true;
}

void Offer(RFOptimization& scan, int k, std::initializer_list<RFOptimization::Quantity> quantities)
{
    const RFOptimization::Point& point = scan.points[k];
    for (const int q : quantities) scan.best[q].Update(point.values[q], point.first, point.width_mm, k);
}

void RateAgainstTheBest(RFOptimization& scan)
{
    const double* const weight = scan.settings.coef;
    for (int k = 0; k < int(scan.points.size()); ++k) {
        RFOptimization::Point& p = scan.points[k];
        if (!HasValue(p.values[Intensity])) continue;
        // The best rate gives 1, a tenth of it 0 and a hundredth -1.
        p.relativeRate = std::log10(10 * p.values[Intensity] / scan.best[Intensity].maxValue);
        p.relativePurity = p.values[Purity] / scan.best[Purity].maxValue;
        p.values[Product] = p.relativeRate * p.relativePurity;
        // At the best rate with half the best purity, weights 1, 2 and 1 give 1 + 1 + 0.5 = 2.5.
        p.values[Combined] = weight[0] * p.relativeRate + weight[1] * p.relativePurity + weight[2] * p.values[Product];
        Offer(scan, k, {Product, Combined});
    }
}

}    // namespace

int TuneOnSlitCentre(const BLOCK_Kicker& separator)
{
    // When the phase is searched, the position becomes 4 or 5 by its parity: 0 turns into 4 and 3
    // into 5, while 4 and 5 stay. Other modes keep theirs.
    return separator.tuningMode == BLOCK_Kicker::FindPhase ? 4 + separator.tuneOnPosition % 2
                                                           : separator.tuneOnPosition;
}

RFOptimization OptimizeRFSeparator(BLOCK_Kicker& separator, const ScanOptimizationSettings& settings,
                                   RunMonitor& monitor)
{
    // Taken before the first change to the block, whose slits, phase and tuning position the scan
    // overwrites.
    const BlockSnapshot snapshot(separator);
    const Temporarily<Creglage> current(CurrentNucleus(), CurrentNucleus());
    const int Z = SettingFragment().GetZ(), N = SettingFragment().GetN();

    RFOptimization scan;
    scan.settings = settings;
    scan.highest = Celement(Z + settings.dP, N + settings.dN);
    // Z stops at 1, and N at 1 or at the fragment's own N if that is 0.
    scan.lowest = Celement(std::max(Z - settings.dP, 1), std::min(std::max(N - settings.dN, 1), N));
    scan.tuningMode = separator.tuningMode;
    scan.tuneOnPosition = separator.tuneOnPosition = TuneOnSlitCentre(separator);
    scan.firstStep = GetStep(settings.firstMin, settings.firstMax, settings.T_N);
    scan.widthStep_mm = GetStep(settings.widthMin, settings.widthMax, settings.W_N);

    // The slits go wherever the scan wants them.
    SlitLimits& slits = separator.planes[separator.plane].slits;
    slits.Enable();
    slits.SetSymmetric(false);
    slits.SetLeftBound(-10000);
    slits.SetRightBound(10000);

    const int count = settings.T_N * settings.W_N;
    RemainingTime progress(&monitor, count);
    for (int k = 0; k < count && !scan.stopped && progress.GoOn(k); ++k) {
        // The width runs fastest: with W_N = 5, k = 7 is step 1 of the first quantity and step 2
        // of the width. The integer division has to come before the multiplication.
        RFOptimization::Point point{settings.firstMin + k / settings.W_N * scan.firstStep,
                                    settings.widthMin + k % settings.W_N * scan.widthStep_mm};
        slits.SetWidth(point.width_mm);
        if (scan.tuningMode == BLOCK_Kicker::FindPosition) separator.phaseShift_deg = point.first;
        else slits.CenterAt(point.first);
        TuneBlockForFragment(separator);
        scan.stopped = !CalcPoint(point, scan, *progress.Inner());
        // Stored even when stopped, so that the index in points equals k, which Offer relies on.
        scan.points.push_back(point);
        if (HasValue(point.values[Intensity])) Offer(scan, k, {Intensity, Purity});
    }
    scan.stopped |= progress.WasStopped();
    ClearCalculatedNuclei();
    // A stopped scan keeps its best intensity and purity but gets no relative figures, as its
    // maxima cover only part of the grid.
    if (!scan.stopped) RateAgainstTheBest(scan);
    return scan;
}

// ---- results

std::string RFOptimization::MakeLog() const
{
    if (!HasResult()) return "";
    const char* const column = tuningMode == BLOCK_Kicker::FindPosition ? "Phase(deg)" : "Center(mm)";
    std::string log;
    const auto numbers = [&](std::initializer_list<double> values) {
        for (const double value : values) AppendFormat(log, "\t%-10.3e", value);
    };
    if (!stopped) {
        AppendFormat(log, "N\t%s   \tSlits Width \tRate        \tPurity       \tRateN       \tPurityN      \t"
                          "IP_N      \tCombined\n", column);
        for (size_t k = 0; k < points.size(); ++k) {
            const Point& p = points[k];
            // The printed index is the one in points, so numbers are missing where a point has no
            // value.
            if (!HasValue(p.values[Intensity])) continue;
            log += std::to_string(k);
            numbers({p.first, p.width_mm, p.values[Intensity], p.values[Purity], p.relativeRate, p.relativePurity,
                     p.values[Product], p.values[Combined]});
            log += '\n';
        }
    }
    log += "\n=============== statistics ==================\n\n";
    AppendFormat(log, "model    \tmaximum     \t%s   \tSlits size  \tindex\n", column);
    // The order has to match the Quantity values, which index it.
    constexpr const char* names[] = {"Intensity", "Purity   ", "IP       ", "Combined "};
    for (int q = 0; q < QuantityCount; ++q) {
        if (best[q].maxIndex < 0) continue;
        log += names[q];
        numbers({best[q].maxValue, best[q].maxFirst, best[q].maxWidth});
        AppendFormat(log, "\t%d\n", best[q].maxIndex);
    }
    // True after a stopped scan, for example, since only RateAgainstTheBest offers this quantity.
    if (best[Combined].maxIndex < 0) return log;
    log += "\n\n=============== for combined plot ==================\n\n"
           "model    \tIntensity     \tPurity     \tIP\nCombined ";
    const double* const values = points[best[Combined].maxIndex].values;
    numbers({values[Intensity], values[Purity], values[Product]});
    return log + '\n';
}

Plot RFOptimization::MakePlot(Quantity quantity) const
{
    constexpr const char* names[] = {"Intensity", "Purity", "log10(I)*P", "Combined"};
    const ScanOptimizationSettings& s = settings;
    const bool byPhase = tuningMode == BLOCK_Kicker::FindPosition;
    Plot plot{PlotKind::Chart, Format("RF separator optimization plot: %s", names[quantity])};
    plot.lines[0] = Projectile().GetTitle() + " +" + Blocks().Target().material.GetMainSymbol() + " -> " +
                    SettingFragment().GetName(12) + "    Config: " + GetConfigurationLetters();
    plot.lines[1] = Format("NofT=%d;  NofW=%d;      dP=%d;  dN=%d;      Weights: %.2f  %.2f  %.2f", s.T_N, s.W_N, s.dP,
                           s.dN, s.coef[0], s.coef[1], s.coef[2]);
    plot.lines[2] = std::string("Tuning mode: ") + SeparatorTuningNames[tuningMode];
    if (!byPhase) plot.lines[2] += std::string(": ") + SeparatorPositionNames[tuneOnPosition];

    // Each cell reaches half a step to either side of its point, so the axes are widened by the
    // same: 0 to 90 in steps of 10 becomes -5 to 95. The slit size is cut off at 0.
    const double dx = firstStep / 2, dy = widthStep_mm / 2;
    std::vector<MapCell> cells;
    for (const Point& p : points) cells.push_back({p.first, dx, p.width_mm, dy, p.values[quantity]});
    TMyPlot& pane = plot.AddPane({0, 1000, 900, 0});
    pane.unit = " ";
    pane.SetupAxes({byPhase ? "RF Phase shift(deg)" : "Slits Centre (mm)", {s.firstMin - dx, s.firstMax + dx}},
                   {"Full Slits Size (mm)", {std::max(s.widthMin - dy, 0.0), s.widthMax + dy}});
    const Scale colours = best[quantity].SpansDecades() ? Scale::Log : Scale::Linear;
    pane.SetCellValues(std::move(cells), colours).ToggleChartColouring();
    pane.SetXMarker(dx, best[quantity].maxFirst);
    pane.SetYMarker(dy, best[quantity].maxWidth);
    return plot;
}
