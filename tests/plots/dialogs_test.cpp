/*
 * Works the dialogs around a plot as a user would and checks what reaches the plot, the options or
 * the experiment. The recurring rule is that Ok stores what was entered, while values shown
 * rounded but left alone keep all their digits. A dialog opened from within another call is
 * scripted with NextDialog beforehand, since the press or command that opens it returns only when
 * it is closed. Messages are collected in user.heard and file names are taken from user.names.
 * Settings(), Options() and WindowOptions() are shared beyond a single dialog, so the tests set or
 * clear them before they compare.
 */
#include "plotwindowtest.h"

#include "beamline/blocks/block_compound.h"
#include "experiment/changes.h"
#include "experiment/windowsettings.h"
#include "plots/dialogs/channelcalibrationdlg.h"
#include "plots/dialogs/chartdlgs.h"
#include "plots/dialogs/contourdlg.h"
#include "plots/dialogs/matrixenvelopedlg.h"
#include "plots/dialogs/methodsdlg.h"
#include "plots/dialogs/nidlg.h"
#include "plots/dialogs/oplotdlg.h"
#include "plots/dialogs/plotcalibrationchoicedlg.h"
#include "plots/dialogs/scaledlgs.h"
#include "studies/panes/axiscalibration.h"
#include "windows/commentsdlg.h"

using PlotDialogs = PlotWindow;

TEST_F(PlotDialogs, LimitsStayAsTheyWereGiven)
{
    Plot plot = ExampleCurves(1, 2);
    // A third has no finite decimal form, so limits read back from the text fields would differ
    // from it.
    plot.panes[1].SetupAxes({"x", {1. / 3, 2}}, {"Yield (pps/mm)", {1e-3, 1e2}, Scale::Log});
    const PlotAxes& axes = plot.panes[1].axes;
    // The first round presses Ok without typing and must change nothing. The second types new
    // limits and so shows whether the untouched ones survived both rounds.
    for (int round = 0; round < 2; ++round) {
        TSetAxisDlg dialog(Here(), plot);
        Press(dialog, dialog.FirstButton + 1);
        EXPECT_EQ(dialog.Text(dialog.YMax), "100");
        EXPECT_NE(dialog.Text(dialog.YTitle).find("(pps/mm)"), std::string::npos);
        // Both entries turn an axis round: x then runs from 1/3 down to -1, and 500 lies above the
        // upper y limit of 100.
        if (round) Type(dialog, dialog.XMax, "-1"), Type(dialog, dialog.YMin, "500");
        Press(dialog, Dialog::Ok);
    }
    // Compared exactly, so the expectation repeats the rounding of the axis arithmetic: adding 1
    // and taking it away again drops the last bits of 1/3.
    EXPECT_EQ(axes.x.FromFraction(0), 1. / 3 + 1 - 1);
    EXPECT_EQ(axes.x.FromFraction(1), -1);
    // The home range of y comes back in ascending order, although 500 was entered as the minimum.
    EXPECT_EQ(axes.y.GetHome(), (ValueRange{100, 500}));
}

TEST_F(PlotDialogs, ColourLevelsAreNotRoundedUnasked)
{
    double base = 1.23456789, step = 1e-6;
    Press(TZscaleLinDlg(Here(), base, step, "mb"), Dialog::Ok);
    EXPECT_EQ(step, 1e-6);
    // 0.4 is not in the list of steps. The dialog shows 0.333 for it, but Ok without a pick must
    // not store that.
    step = 0.4;
    Press(TZscaleDlg(Here(), base, step, "mb"), Dialog::Ok);
    EXPECT_EQ(base, 1.23456789);
    EXPECT_EQ(step, 0.4);

    TZscaleDlg dialog(Here(), base, step, "mb");
    EXPECT_EQ(dialog.Text(dialog.Step), "0.333");
    Pick(dialog, dialog.Step, 4);
    // A negative threshold is not refused but replaced by 1e-10.
    Type(dialog, dialog.Threshold, "-3");
    Press(dialog, Dialog::Ok);
    EXPECT_EQ(base, 1e-10);
    EXPECT_EQ(step, 0.5);
}

TEST_F(PlotDialogs, MethodsReachAllPanesThatAllowIt)
{
    Open(ExampleCurves(3, 2));
    // Looks the pane up anew at each call, so no reference is held while a dialog changes the
    // plot. std::get throws if the pane does not hold curves.
    auto set = [&](int pane) -> CurveSet& { return std::get<CurveSet>(graph->GetPlot().panes[pane].content); };
    set(1).methodFixed = true;
    // The value closes the dialog and also serves as the number of the curve to hide, so each
    // round hides a different one.
    for (int button : {Dialog::Cancel, Dialog::Ok}) {
        NextDialog<TMethodsDlg>([=](TMethodsDlg& dialog) {
            Press(dialog, dialog.FirstMethod + 4);
            Press(dialog, dialog.Symbols);
            Pick(dialog, dialog.Thickness, 4);
            Pick(dialog, dialog.Pane, 1);
            Pick(dialog, dialog.WhichCurve, button);
            Press(dialog, dialog.Visible);
            Press(dialog, button);
        });
        Run(TGraph::Methods);
        // Hiding a curve takes effect at once, even when the dialog is cancelled, whereas symbols
        // wait for Ok.
        EXPECT_FALSE(set(1).curves[button].visible);
        EXPECT_EQ(set(1).style.symbols, button == Dialog::Ok);
    }
    // The method was chosen with Ok for all panes; pane 1 has a fixed method and keeps its spline,
    // yet it did take the symbols.
    EXPECT_EQ(set(0).style.method, CurveMethod::HorizontalSteps);
    EXPECT_EQ(set(1).style.method, CurveMethod::Spline);
    EXPECT_EQ(Open(ExampleCurves(1)).lineThickness, 5);
}

TEST_F(PlotDialogs, CellTextsChangeOnlyWithOk)
{
    IdentTextOptions texts;
    for (int button : {Dialog::Cancel, Dialog::Ok}) {
        TIdentDlg dialog(Here(), texts);
        // The inner dialog is accepted in both rounds, so only the button of the outer one
        // decides.
        NextDialog<TIdentOptionDlg>([](TIdentOptionDlg& style) {
            Pick(style, style.Height, 2);
            Press(style, style.BlackColour + 4);
            Press(style, Dialog::Ok);
        });
        Press(dialog, dialog.ValueSettings);
        // The description already shows the new height of -1, while the caller's texts are still
        // unchanged.
        EXPECT_TRUE(dialog.Text(dialog.ValueDescription).starts_with("Height   : -1\nWidth    : +0\n"));
        Press(dialog, dialog.MakeDefault);
        Press(dialog, button);
        EXPECT_EQ(texts.valueStyle.colour, button == Dialog::Ok ? 4 : 0);
        EXPECT_EQ(WindowOptions().identText.valueStyle.height, button == Dialog::Ok ? -1 : 0);
    }
    // The second round stored new defaults, which other tests would otherwise find.
    WindowOptions() = {};
}

TEST_F(PlotDialogs, ACalibrationFromTwoPointsReachesTheDetector)
{
    auto* detector = static_cast<BLOCK_M*>(CreateBlock(BlockKind::Material));
    PlotAxes axes;
    axes.y.calibration = GetAxisCalibration(detector, AxisCalibration::Of::Energy);
    // Cleared after the block is created, so that only the dialog can set it again.
    Experiment().isModified = false;
    TPlotCalibrationChoiceDlg dialog(Here(), axes, [] {});
    EXPECT_FALSE(dialog.Control(dialog.XChannels)->isEnabled());
    Press(dialog, dialog.YChannels);
    Press(dialog, dialog.Apply);
    EXPECT_TRUE(axes.y.showChannels);
    // Showing channels is a matter of display and does not count as a change of the experiment.
    EXPECT_FALSE(Experiment().isModified);

    NextDialog<TChannelCalibrationDlg>([&](TChannelCalibrationDlg& channels) {
        NextDialog<TInputDataDlg>([&](TInputDataDlg& points) {
            Type(points, points.Value1, "10");
            Type(points, points.Value2, "30");
            // Both points now lie at channel 0, and no line can be drawn through them; the dialog
            // complains and stays open.
            Type(points, points.Channel2, "0");
            Press(points, Dialog::Ok);
            EXPECT_EQ(user.heard, std::vector<std::string>{"Error! | Check cells!"});
            Type(points, points.Channel2, "40");
            Press(points, Dialog::Ok);
        });
        Press(channels, channels.InputPoints);
        // The points (0, 10) and (40, 30) give slope 20 / 40 = 0.5 and offset 10. Solved for the
        // channel this is 2 * value - 20.
        EXPECT_EQ(channels.Text(channels.InverseOffset), "-20");
        Press(channels, channels.Inverse);
        // With channel = 4 * value - 20 the direct form is channel / 4 + 5, hence the offset 5.
        // Value 10 then falls on channel 20, as checked after Apply.
        Type(channels, channels.InverseSlope, "4");
        EXPECT_EQ(channels.Text(channels.Offset), "5");
        Press(channels, Dialog::Ok);
    });
    Press(dialog, dialog.YCalibration);
    // Still the old slope: the calibration reaches the detector only with Apply.
    EXPECT_EQ(detector->calibrEnergy.GetSlope(), 1);
    Press(dialog, dialog.Apply);
    EXPECT_EQ(detector->calibrEnergy.ToChannel(10), 20);
    EXPECT_EQ(detector->calibrEnergy.GetMode(), 0);
    EXPECT_TRUE(Experiment().isModified);

    // A new offset leaves the slope all its digits.
    axes.y.calibration->calibration.SetDirect(0.123456789, 3);
    NextDialog<TChannelCalibrationDlg>([&](TChannelCalibrationDlg& channels) {
        Type(channels, channels.Offset, "4");
        Press(channels, Dialog::Ok);
    });
    TPlotCalibrationChoiceDlg second(Here(), axes, [] {});
    Press(second, second.YCalibration);
    Press(second, second.Apply);
    EXPECT_EQ(detector->calibrEnergy.GetSlope(), 0.123456789);

    DeleteBlock(detector);
    // Nothing to compare: the call has to cope with a block that is already deleted.
    StoreAxisCalibration(*axes.y.calibration);    // the plot outlives it
}

// As the acquisition has them.
TEST_F(PlotDialogs, GatesAreSavedInTheNumbersOfTheAxes)
{
    Plot plot = ExampleSpectrum();
    TMyPlot& pane = plot.panes.front();
    Calibration energy;
    // Value = 0.5 * channel + 10. The gate edge at 60 is saved as (60 - 10) / 0.5 = 100, while 20
    // happens to map onto itself. The y axis has no calibration and keeps 5 and 50.
    energy.SetDirect(0.5, 10);    // MeV
    pane.axes.x.calibration = AxisCalibration{energy};
    pane.axes.x.showChannels = true;
    pane.gate = Contour::Rectangle(20, 5, 60, 50);
    const std::string path = folder + "/mine.contour";
    NextDialog<TCommentsDlg>([](TCommentsDlg& comment) { Press(comment, Dialog::Ok); });
    TPlotContourDlg dialog(Here(), plot, [] {});
    // The path appears twice because saving and loading each ask for a name.
    user.names = {path, path};
    Press(dialog, dialog.Save);
    EXPECT_EQ(Contour::Read(path)->GetPoints(), Contour::Rectangle(20, 5, 100, 50).GetPoints());
    Press(dialog, dialog.Load);
    EXPECT_EQ(pane.gate->GetPoints(), Contour::Rectangle(20, 5, 60, 50).GetPoints());
    // The file brings back only the outline, so the sum has to be counted again from the spectrum.
    EXPECT_GT(pane.gate->statistics.sum, 0);
}

TEST_F(PlotDialogs, PlotOptions)
{
    ResetLine();
    CreateBlock(BlockKind::Fit);
    CreateBlock(BlockKind::Material, "first");
    CreateBlock(BlockKind::Material, "second");
    PlotSettings& plots = Settings().plots;
    // Threshold and time resolution get more digits than a short field may show; both must come
    // back unchanged.
    plots.threshold = 2.5e-7;
    plots.dE = "M2";
    Settings().resolutions.time = 0.00012;
    Options().MCtransform = 3;
    // Emptied so that the final test sees only what this dialog marks.
    ChangedOptions() = {};

    TOplotDlg dialog(Here());
    EXPECT_EQ(dialog.Text(dialog.DeltaE), "second");
    for (int id : {dialog.YieldGate, dialog.TofShift, dialog.ChargeStates})
        EXPECT_FALSE(dialog.Control(id)->isEnabled()) << id;
    Press(dialog, dialog.UseYieldGate);
    Pick(dialog, dialog.YieldGate, 1);
    EXPECT_EQ(dialog.Text(dialog.YieldGate), "second");
    Pick(dialog, dialog.TofStart, 2);
    Pick(dialog, dialog.TofStop, 0);
    Pick(dialog, dialog.AcquisitionStart, 1);
    Press(dialog, dialog.EnergyInPercent);
    Type(dialog, dialog.EnergyPercent, "1.5");
    Press(dialog, dialog.OneIsotope);
    Press(dialog, dialog.MakeDefault);
    // A divider of 0 makes Ok fail as a whole: the yield gate was ticked before, but is not stored
    // either.
    Type(dialog, dialog.RfDivider, "0");
    Press(dialog, Dialog::Ok);
    EXPECT_EQ(plots.useYieldGate, 0);
    Type(dialog, dialog.RfDivider, "3");
    // Unlike the divider, a count of 0 is accepted and raised to 1.
    Type(dialog, dialog.Distributions, "0");
    Experiment().isModified = false;
    Press(dialog, Dialog::Ok);
    EXPECT_TRUE(Experiment().isModified);
    EXPECT_EQ(Options().nDistributions, 1);

    EXPECT_EQ(plots.yieldGate + plots.tofStart + plots.tofStop + plots.x, "A1T1M2M1");
    EXPECT_EQ(plots.rfDivider, 3);
    EXPECT_EQ(plots.threshold, 2.5e-7);
    EXPECT_EQ(Settings().resolutions.time, 0.00012);
    EXPECT_EQ(Settings().resolutions.energyPercent, 1.5);
    // 3 was set beforehand and no step touches it, yet it is stored as 2.
    EXPECT_EQ(Options().MCtransform, 2);
    EXPECT_EQ(Options().plotAllIsotopes, 0);
    EXPECT_TRUE(ChangedOptions().Test(1));
}

TEST_F(PlotDialogs, ChoicesForOtherPlots)
{
    int mode = 0, isotopes = 0;
    T_NI_Dlg dialog(Here(), mode, isotopes);
    Press(dialog, dialog.Intermediate);
    EXPECT_FALSE(dialog.Control(dialog.Count)->isEnabled());
    // Intermediate results lock the count at 1; going back to the final ones frees it again.
    EXPECT_EQ(dialog.Text(dialog.Count), "1");
    Press(dialog, dialog.FinalResults);
    Pick(dialog, dialog.Count, 7);
    Press(dialog, Dialog::Ok);
    EXPECT_EQ(isotopes, 7);

    // The casts give both values one type, which the braced list needs. Cancel has to come first:
    // it expects kind 0, and the plot button leaves 1 behind.
    for (int button : {int(Dialog::Cancel), int(TMatrixEnvelopeDlg::PlotButton)}) {
        TMatrixEnvelopeDlg matrices(Here());
        Press(matrices, matrices.Matrices + 1);
        Press(matrices, button);
        EXPECT_EQ(Options().matrixKind, button != Dialog::Cancel);
    }
}
