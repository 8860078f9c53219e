/*
 * Shows how an RF gap changes the energy of the setting fragment, for three energies side by side,
 * and lets the user edit the gap that does it. The edits go straight into the block, after which
 * UpdateControls() recalculates the transit factor, the times and phases at the middle of the gap
 * and the energies behind it. The arrival data from the base constructor feed the table, the plots
 * and the search for a phase.
 */
#include "dialogs/optics/rf/buncherdlg.h"

#include "beamline/blocks/block_rf.h"
#include "beamline/scans/buncherscan.h"
#include "dialogs/optics/sketches.h"
#include "nucdata/constants.h"
#include "nucdata/kinematics.h"
#include "transport/temporarily.h"

#include <QtWidgets>

TBuncherDlg::TBuncherDlg(Host host, BLOCK_Buncher& block) : TRFBlockDlg(host, block, block), buncher(block)
{
    const std::vector<std::string> criteria(std::begin(BuncherCriterionNames), std::end(BuncherCriterionNames));
    // Runs at the click, so the plot is made from the values the block has then.
    const auto plot = [this] { ShowPlotWithSetup(MakeBuncherPlot(buncher, arrival), false); };
    Arrange({{Rows({{Group("Select method", FieldRows())}, {GeometryBox()}, {FrequencyBox()}, {TransitFactorBox()}}),
              Rows({{TableBox()},
                    {Group("tuning", {{"chose d-mode", LiveList(Criterion, criteria, buncher.tuningMode), Gap()}})},
                    {ActionButton(Plots, "RF buncher plots:\nE = f(phase,x), V = f(x), dE = f(phase)", "plot", plot),
                     ActionButton(Optimization, "Optimization utility\nLocal : Phase && V", "goodies",
                                  [this] { CmPhaseVoltageOptimization(); })},
                    {Rows(CommonRows())}})}},
            WithHelp);
    OnHelpPage("9_4/buncher/9_4_87_buncher.pdf");
    Start();
}

QWidget* TBuncherDlg::GeometryBox()
{
    const Live length([this] { return buncher.GetGap(); }, [this](double value_m) { buncher.SetGap(value_m); });
    // Here the gap is the field length along the beam, in metres. It must be above zero, while the
    // lengths before and behind it get no such test.
    return Group("Geometry", {{MakeSketch(Sketch::RFBuncher)},
                              LengthRow(Before, "La =", "%.5f", buncher.La_m),
                              LengthRow(FieldLength, "L (gap)  =", "%.5f", length, IsPositive),
                              LengthRow(Behind, "Lb =", "%.5f", buncher.Lb_m)});
}

QWidget* TBuncherDlg::TransitFactorBox()
{
    const QList<Row> mode =
        LiveChoice(CalculatedFactorChoice, {"parameterization", "manually"}, buncher.transitFactorMode);
    const Live own([this] { return buncher.GetTTFManual(); }, [this](double value) { buncher.SetTTFManual(value); });
    return Group("ttf (transit time factor)", {{mode[0][0], Label(CalculatedFactor)},
                                               {mode[1][0], LiveCell(OwnFactor, Positive, "%.3f", own), Gap()}});
}

QWidget* TBuncherDlg::TableBox()
{
    return Group("Setting fragment", {{"V(t) = Vo * ttf * sin(wt + phase_shift)"},
                                      TableHeading(),
                                      {"<b>Before the buncher gap</b>"},
                                      TableRow("Energy [MeV/u]", Energies),
                                      {"<b>Values corresponding to Energy in middle of the gap</b>"},
                                      TableRow("Time of flight [ns]", Times),
                                      TableRow("Phase [deg]", Phases),
                                      {"<b>After the RF buncher</b>"},
                                      TableRow("Energy [MeV/u]", Results)});
}

void TBuncherDlg::UpdateControls()
{
    TRFBlockDlg::UpdateControls();
    Enable(OwnFactor, buncher.transitFactorMode == 1);
    {
        // With the mode set to 0 for a moment, the calculated factor can be shown beside a manual
        // one. The braces end this before the energies below are worked out, which need the user's
        // mode.
        const Temporarily<int> calculated(buncher.transitFactorMode, 0);
        SetNumber(CalculatedFactor, "%.3f", buncher.GetTransitFactor(arrival.energy_MeVu[1]));
    }
    const auto atMiddle = [this](double E, double t) {
        // The drift to the middle of the gap is added to the arrival time. With La 0.5 m, a gap of
        // 0.2 m and beta 0.1 that is 0.6 / 0.1 = 6 times NsPerMetre. An energy of zero has no
        // speed to divide by.
        return E > 0 ? t + (buncher.La_m + buncher.GetGap() / 2) / BetaFromEnergy(E) * NsPerMetre : NoValue;
    };
    ShowColumns(Times, "%.1f", atMiddle);
    // E is tested again so that NoValue does not enter the phase arithmetic.
    ShowColumns(Phases, "%.1f",
                [&](double E, double t) { return E > 0 ? GetPhase(atMiddle(E, t), buncher.phaseShift_deg) : NoValue; });
    ShowColumns(Results, "%.2f", [this](double E, double t) {
        const double behind = buncher.CalcEnergyKick(SettingFragment(), E, t);
        // An energy that is not above zero is shown as dashes.
        return behind > 0 ? behind : NoValue;
    });
}

void TBuncherDlg::CalcFromSettingFragment()
{
    TRFBlockDlg::CalcFromSettingFragment();
    // The base class goes first, so the search sees the gap as that leaves it. When no phase is
    // found, the old shift stays.
    if (const double phase_deg = FindBuncherPhase(buncher, arrival); HasValue(phase_deg))
        buncher.phaseShift_deg = phase_deg;
}

void TBuncherDlg::CmPhaseVoltageOptimization()
{
    Plot map = MakeBuncherMap(buncher, arrival, *user.Watch("RF buncher optimization"));
    ShowPlotWithSetup(std::move(map), false);
}
