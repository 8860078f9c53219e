/*
 * Looks for the phase and voltage of a buncher at which ions of the setting fragment leave with
 * the smallest spread of energy. A Trial derives five ions from the arrival data, sends them
 * through the buncher and restores its settings when it ends; CalcSpread condenses the five
 * energies into one number. The scans work on the buncher itself, not on a copy, so a Trial has to
 * exist before a setting is changed. Own values needed for titles and markers are read before the
 * scan.
 */
#include "beamline/scans/buncherscan.h"

#include "beamline/blocks/block_rf.h"
#include "beamline/optics/testrays.h"
#include "numerics/minmaxtracker.h"
#include "numerics/numericutilities.h"
#include "platform/text.h"
#include "platform/user.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr int PhaseSteps = 90;
constexpr double PhaseStep_deg = 360.0 / PhaseSteps;

// Five ions of the setting fragment; the first three are the inner ones.
constexpr const char* IonNames[5] = {"<E>", "<E>-dE/2", "<E>+dE/2", "<E>-dE", "<E>+dE"};
using Energies = std::array<double, 5>;

// Sends them through the buncher, and gives it its own phase and voltage back at the end.
class Trial {
public:
    Trial(BLOCK_Buncher& buncher, const RFArrival& arrival)
        : buncher(buncher), phase_deg(buncher.phaseShift_deg), field_kVm(buncher.GetField()),
          voltage_kV(buncher.GetVoltage()), voltageGiven(buncher.GetEUMode())
    {
        const auto& [E, t] = arrival;
        // The order is that of IonNames: arrivals at 99, 100 and 101 MeV/u give 100, 99.5, 100.5,
        // 99 and 101. Times are known for three of them; those of the two halfway ions are
        // interpolated.
        energies = {E[1], (E[0] + E[1]) / 2, (E[1] + E[2]) / 2, E[0], E[2]};
        for (int i = 0; i < 5; ++i) times[i] = InterpolateQuadratic(E[0], t[0], E[1], t[1], E[2], t[2], energies[i]);
    }
    ~Trial()
    {
        // The saved field and voltage are stored last, so that they stand whatever the change of
        // the mode does to them.
        buncher.phaseShift_deg = phase_deg;
        buncher.SetVoltageGiven(voltageGiven);
        buncher.StoreFields(field_kVm, voltage_kV);
    }

    // MeV/u; NoValue for an ion that is stopped.
    double Pass(int ion, BLOCK_Buncher::GapProfile* profile = nullptr) const
    {
        const double energy = buncher.CalcEnergyKick(SettingFragment(), energies[ion], times[ion], profile);
        return energy > 0 ? energy : NoValue;
    }
    // Although const, this leaves the buncher at the given phase until the next call or the end of
    // the Trial. Pass alone uses the phase that is set at the moment.
    Energies PassAll(double atPhase_deg) const
    {
        buncher.phaseShift_deg = atPhase_deg;
        return {Pass(0), Pass(1), Pass(2), Pass(3), Pass(4)};
    }

private:
    BLOCK_Buncher& buncher;
    const double phase_deg, field_kVm, voltage_kV;
    const int voltageGiven;
    Energies energies, times;
};

double CalcSpread(const Energies& e, int criterion)
{
    // One stopped ion voids the result, even for the criteria that use just the inner three.
    if (!std::ranges::all_of(e, HasValue)) return NoValue;
    const auto squaresAbout = [&](double centre, int ions) {
        double sum = 0;
        for (int i = 0; i < ions; ++i) sum += Sqr(e[i] - centre);
        return sum;
    };
    // Energies of 100, 99.5, 100.5, 99 and 101 give 0.71, 0.41, 0.79 and 0.71 for the criteria 0
    // to 3. Criterion 0 averages the squares of the three mutual differences; 1 and 3 measure from
    // the mean of the ions, 2 from the central ion.
    switch (criterion) {
        case 0: return std::sqrt((squaresAbout(e[0], 3) + Sqr(e[2] - e[1])) / 3);
        case 1: return std::sqrt(squaresAbout((e[0] + e[1] + e[2]) / 3, 3) / 3);
        case 2: return std::sqrt(squaresAbout(e[0], 5) / 4);
        default: return std::sqrt(squaresAbout((e[0] + e[1] + e[2] + e[3] + e[4]) / 5, 5) / 5);
    }
}

// A little wider than the curves.
ValueRange AroundCurves(const std::vector<Curve>& curves)
{
    const ValueRange y = GetYRange(curves);
    // The lower end does not go below zero. A range with its ends reversed, which holds no points,
    // is replaced by 0 to 1.
    return y.low <= y.high ? ValueRange{std::max(y.low - 0.2, 0.0), y.high + 0.2} : ValueRange{0, 1};
}
}    // namespace

double FindBuncherPhase(BLOCK_Buncher& buncher, const RFArrival& arrival)
{
    const Trial trial(buncher, arrival);
    const auto spread = [&](double phase_deg) {
        const double value = CalcSpread(trial.PassAll(phase_deg), buncher.tuningMode);
        // A phase that stops an ion must look worse than one that does not, so the minimizer gets
        // a huge number in place of NoValue.
        return HasValue(value) ? value : HUGE_VAL;
    };
    MinMaxTracker best;
    // Tries 0 to 356 degrees in steps of 4; 360 would repeat 0.
    for (int i = 0; i < PhaseSteps; ++i) best.Update(spread(i * PhaseStep_deg), i * PhaseStep_deg, 0, i);
    if (best.minIndex < 0) return NoValue;
    // The true minimum is sought within one step on both sides of the best grid point. The search
    // around 0 can end at -1.5, which is returned as 358.5. If refining brings no gain, the grid
    // point stands.
    const double refined = FindMinimum(best.minFirst - PhaseStep_deg, best.minFirst + PhaseStep_deg, 1e-3, spread);
    return spread(refined) < best.minValue ? std::fmod(refined + 360, 360) : best.minFirst;
}

Plot MakeBuncherPlot(BLOCK_Buncher& buncher, const RFArrival& arrival)
{
    // The phase must be read here, since the scan below leaves the buncher at 360 degrees.
    // FindBuncherPhase has put the settings back by the time the Trial saves them.
    const double phase_deg = buncher.phaseShift_deg, gap_m = buncher.GetGap(), E = arrival.energy_MeVu[1];
    const double voltage_kV = buncher.GetVoltage(), best_deg = FindBuncherPhase(buncher, arrival);
    const Trial trial(buncher, arrival);

    std::vector<Curve> finalEnergies, energiesInGap, voltagesInGap, spreads;
    // These passes come before the phase scan and therefore show the ions at the buncher's own
    // phase. A stopped ion gets no curves along the gap, but its entry in finalEnergies is made
    // first, so that the index still matches the ion.
    for (int i = 0; i < 5; ++i) {
        finalEnergies.emplace_back(IonNames[i]);
        BLOCK_Buncher::GapProfile profile = buncher.CreateProfile();
        if (!HasValue(trial.Pass(i, &profile))) continue;
        energiesInGap.emplace_back(profile.energy, IonNames[i]);
        Curve& voltage = voltagesInGap.emplace_back(profile.sine, IonNames[i]);
        // All ions are scaled with the transit factor of the mean energy, the same that sets the
        // voltage axis below.
        for (double& y : voltage.y) y *= voltage_kV * buncher.GetTransitFactor(E);
    }
    // The names follow the criterion numbers 0 to 3, with which the loop below fills the curves.
    for (const char* name : {"delta3 ", "delta3 mean", "delta5 ", "delta5 mean"}) spreads.emplace_back(name);
    for (int step = 0; step <= PhaseSteps; ++step) {
        const Energies behind = trial.PassAll(step * PhaseStep_deg);
        for (int i = 0; i < 5; ++i) finalEnergies[i].Add(step * PhaseStep_deg, behind[i]);
        for (int c = 0; c < 4; ++c) spreads[c].Add(step * PhaseStep_deg, CalcSpread(behind, c));
    }

    Plot plot{PlotKind::Curves, "RF   b u n c h e r"};
    plot.lines[1] = Format("Tuning mode : \"%s\"", BuncherCriterionNames[buncher.tuningMode]);
    if (HasValue(best_deg)) AppendFormat(plot.lines[1], "     minimum  at  Phase = %.2f deg", best_deg);
    plot.lines[2] = Format("RF buncher :   U = %.2f MV      Gap = %.2f m     RF = %.1f MHz", 0.001 * voltage_kV, gap_m,
                           buncher.GetFrequency());

    const auto add = [&](PanePlace place, std::string title, bool alongGap, AxisScale y,
                         const std::vector<Curve>& curves) -> TMyPlot& {
        TMyPlot& pane = plot.AddPane(place);
        pane.title = std::move(title);
        pane.SetupAxes(alongGap ? AxisScale{"Gap Z-Position [m]", {-0.0001, 1.0001 * gap_m}}
                                : AxisScale{"Phase shift [deg]", {-1, 361}}, std::move(y));
        pane.SetCurves(curves);
        // Folds the phase into one turn for the marker: -30 degrees appears at 330.
        if (alongGap) pane.SetXMarker(0.0001, gap_m / 2);
        else pane.SetXMarker(0.001, phase_deg - 360 * std::floor(phase_deg / 360));
        return pane;
    };
    // Leaves 5 % above the amplitude; the lower bound keeps the axis from shrinking to nothing at
    // zero voltage.
    const double highest_kV = std::max(1.05 * std::abs(voltage_kV * buncher.GetTransitFactor(E)), 0.001);
    add({0, 1000, 500, 500}, "Final Energy = f (phase)", false, {"Energy (MeV/u)", AroundCurves(finalEnergies)},
        finalEnergies).SetYMarker(0.001, E);
    add({500, 1000, 1000, 500}, Format("Energy(t) = f(Xgap); phase=%.0f deg", phase_deg), true,
        {"Energy (MeV/u)", AroundCurves(energiesInGap)}, energiesInGap).SetYMarker(0.001, E);
    add({0, 500, 500, 0}, "Final d_Energy = f (phase)", false, {"d_E (MeV/u)", AroundCurves(spreads)}, spreads);
    add({500, 500, 1000, 0}, Format("V(t) = f(Xgap); phase=%.0f deg", phase_deg), true,
        {"Voltage (kV)", {-highest_kV, highest_kV}}, voltagesInGap).SetYMarker(0.001, 0);
    return plot;
}

Plot MakeBuncherMap(BLOCK_Buncher& buncher, const RFArrival& arrival, RunMonitor& monitor)
{
    constexpr int voltageSteps = 99;
    constexpr double lowest_kV = 0.001;
    // An own voltage of 50 kV gives a scan up to 150 kV in steps of about 1.5 kV. It is kept for
    // the title, because the buncher still holds the last scanned voltage when the title is
    // written.
    const double own_kV = buncher.GetVoltage(), highest_kV = std::max(3 * std::abs(own_kV), 1.0);
    const double step_kV = (highest_kV - lowest_kV) / voltageSteps;

    const Trial trial(buncher, arrival);
    // Has to follow the Trial, which would otherwise save this mode as the buncher's own.
    buncher.SetVoltageGiven(1);
    std::vector<MapCell> cells;
    MinMaxTracker best;
    for (int v = 0; v <= voltageSteps; ++v) {
        monitor.Report(100.0 * v / voltageSteps, "");
        const double voltage_kV = lowest_kV + v * step_kV;
        buncher.SetVoltage(voltage_kV);
        for (int step = 0; step <= PhaseSteps; ++step) {
            const double phase_deg = step * PhaseStep_deg,
                         spread = CalcSpread(trial.PassAll(phase_deg), buncher.tuningMode);
            // Settings that stop an ion leave a gap in the map.
            if (!HasValue(spread)) continue;
            // The voltage travels in the tracker's width and is read back as minWidth. The index
            // is that of the cell added next.
            best.Update(spread, phase_deg, voltage_kV, int(cells.size()));
            cells.push_back({phase_deg, PhaseStep_deg / 2, voltage_kV, step_kV / 2, spread});
        }
    }

    Plot plot{PlotKind::Chart, "RF   b u n c h e r  optimization (Phase & Voltage)"};
    plot.lines[1] = Format("Tuning mode : \"%s\"", BuncherCriterionNames[buncher.tuningMode]);
    if (best.minIndex >= 0)
        AppendFormat(plot.lines[1], "     minimum = %.3e  at  Phase = %.1f deg  &  Voltage = %.2f kV", best.minValue,
                     best.minFirst, best.minWidth);
    plot.lines[2] = Format("RF buncher :   U = %.2f kV      Gap = %.2f cm     RF = %.1f MHz", own_kV,
                           100 * buncher.GetGap(), buncher.GetFrequency());
    TMyPlot& pane = plot.AddPane({0, 1000, 900, 0});
    pane.unit = "";
    pane.SetupAxes({"Phase (deg)", {-PhaseStep_deg / 2, 360 + PhaseStep_deg / 2}},
                   {"Voltage (kV)", {lowest_kV - step_kV / 2, highest_kV + step_kV / 2}});
    pane.SetCellValues(std::move(cells), best.SpansDecades() ? Scale::Log : Scale::Linear);
    return plot;
}
