/*
 * Shows where an RF separator puts the setting fragment and lets the user choose how it is tuned.
 * Edits reach the block at once, and UpdateControls() then renews the times, phases, positions,
 * dispersion and slits from it and from the arrival data of the base class. The tuning mode
 * decides which of the position controls are open. The optimization is a command of the program,
 * to which the block is handed through a shared pointer.
 */
#include "dialogs/optics/rf/kickerdlg.h"

#include "beamline/blocks/block_rf.h"
#include "beamline/scans/separatorscan.h"
#include "dialogs/optics/rf/rfoptdlg.h"
#include "dialogs/optics/sketches.h"
#include "platform/text.h"
#include "transport/temporarily.h"

#include <QtWidgets>

TKickerDlg::TKickerDlg(Host host, BLOCK_Kicker& block) : TRFBlockDlg(host, block, block), separator(block)
{
    const Live opening([this] { return separator.GetGap(); }, [this](double value_mm) { separator.SetGap(value_mm); });
    QList<Row> field = FieldRows();
    // Goes in behind the first two rows, field and voltage, so FieldRows() must deliver at least
    // these. This gap lies between the electrodes and is in mm, unlike the lengths in the geometry
    // box, which are in metres.
    field.insert(2, {"Gap =", LiveCell(ElectrodeGap, Real, "%.2f", opening, IsPositive), "mm"});
    const auto plot = [this] { ShowPlotWithSetup(MakeSeparatorPlot(separator, arrival), true); };
    Arrange({{Rows({{Group("Select method", field)}, {GeometryBox()}, {FrequencyBox()}}),
              Rows({{TuningBox()},
                    {TableBox()},
                    {ActionButton(Plots, "Beam profile for\ndifferent phase shifts", "plot", plot),
                     ActionButton(Optimization, "Intensity && Purity\noptimization utility", "goodies",
                                  [this] { CmOptimization(); })},
                    {Rows(CommonRows())}})}},
            WithHelp);
    OnHelpPage("7_9/kova++_7_6.pdf");
    SetTuningButton("Tune the RF separator", "rf");
    // UpdateControls() does not open this cell again. Being closed, it is also passed over when OK
    // looks for bad cells.
    Enable(Before, false);
    Start();
}

QWidget* TKickerDlg::GeometryBox()
{
    return Group("Geometry",
                 {{MakeSketch(Sketch::RFSeparator)},
                  LengthRow(Before, "La =", "%.2f", separator.La_m),
                  LengthRow(FieldLength, "L   =", "%.2f", separator.electrodeLength_m),
                  LengthRow(Behind, "Lb =", "%.2f", separator.Lb_m),
                  {"Separation plane", InLine(LiveChoice(Horizontal, {"Horizontal", "Vertical"}, separator.plane))}});
}

QWidget* TKickerDlg::TuningBox()
{
    const QList<Row> places =
        LiveChoice(FirstPosition, {std::begin(SeparatorPositionNames), std::end(SeparatorPositionNames)},
                   separator.tuneOnPosition);
    return Group(
        "Mode",
        LiveChoice(FindPosition, {SeparatorTuningNames[0], SeparatorTuningNames[1]}, separator.tuningMode)
            << Row{Group("Tuning on Position",
                         {places[0] + places[2] + places[4],
                          places[1] + places[3] + places[5],
                          {LiveBox(AutoSetSlits, "Set slits automatically after tuning", separator.autoSetSlits)}})});
}

QWidget* TKickerDlg::TableBox()
{
    return Group("Setting fragment", {TableHeading(),
                                      TableRow("Energy [MeV/u]", Energies),
                                      TableRow("Time of flight [ns]", Times),
                                      TableRow("Phase [deg]", Phases),
                                      {"<b>After the RF separator</b>"},
                                      TableRow("Position [mm]", Results),
                                      {"Dispersion (X/P)", Label(Dispersion), "mm/%"},
                                      {"Slits after the RF separator corresponding to the separation plane"},
                                      {"(Centre +/- Size)", Label(SlitCentre), Label(SlitSize), "mm"}});
}

void TKickerDlg::UpdateControls()
{
    TRFBlockDlg::UpdateControls();
    // The qualified name matters: plain FindPhase would be the id of a button in this class, 2809,
    // and not the mode of the block.
    const bool findsPhase = separator.tuningMode == BLOCK_Kicker::FindPhase;
    for (int i = 0; i < 6; ++i) Enable(FirstPosition + i, findsPhase);
    // The slits can be set automatically for positions 0 to 3 alone.
    Enable(AutoSetSlits, findsPhase && separator.tuneOnPosition < 4);

    ShowColumns(Times, "%.2f", [](double, double t) { return t; });
    // The shift is subtracted here, whereas the buncher adds it. A phase of 50 deg with a shift of
    // 60 gives -10, shown as 350.
    ShowColumns(Phases, "%.2f", [this](double, double t) { return GetPhase(t, -separator.phaseShift_deg); });
    ShowColumns(Results, "%.2f", [this](double E, double t) { return separator.CalcKick(SettingFragment(), E, t); });
    SetNumber(Dispersion, "%.3f", CalcSeparatorDispersion(separator, arrival));
    const SlitLimits& slits = separator.planes[separator.plane].slits;
    SetText(SlitCentre, slits.IsUsed() ? NumberText("%.2f", slits.GetCenter()) : "no slits");
    SetText(SlitSize, slits.IsUsed() ? NumberText("%.2f", slits.GetHalfWidth()) : "no slits");
}

// The slits of a separator belong to its tuning, and go back with it; the angular acceptances stay.
void TKickerDlg::KeepSlits()
{
    // The base keeps the slits together with the acceptances; the step added after it then copies
    // the saved slits of both planes back.
    TRFBlockDlg::KeepSlits();
    snapshot.Keep([this] {
        for (int plane = 0; plane < 2; ++plane) separator.planes[plane].slits = snapshot.Saved().planes[plane].slits;
    });
}

void TKickerDlg::CmOptimization()
{
    // A refused text has not reached the block, so the optimization would run with another value
    // than the one on the screen.
    if (!CheckCells()) return;
    commands.Run(NameRFOptimizationLog);
    if (!T_RFopt_Dlg(Here(), separator, CalcLargestKick(separator, arrival)).exec()) return;
    // The command takes no argument and finds its block through this pointer, which is set for the
    // length of the call and then gets its former value back.
    const Temporarily<BLOCK_Kicker*> chosen(RFBlockToOptimize(), &separator);
    commands.Run(OptimizeRFSeparatorCommand);
}
