/*
 * Scans the degrader of a three-block line over thickness, angle and wedge, and holds the peaks
 * and rates against values reached on another path, such as CalcDegraderFigures or the rate
 * calculated behind the degrader. The fixture opens the example and finds the blocks by label. The
 * tests then change the line or the settings in place, run Scan1D or Scan2D and read the curves or
 * cells back. Where the dialog itself is under test, it is driven through control numbers, and its
 * messages are collected by the scripted user.
 */
#include "beamline/blocks/block_wedge.h"
#include "nucdata/kinematics.h"
#include "mixedline.h"
#include "platform/mechanismset.h"
#include "savedtext.h"
#include "transport/area.h"
#include "transport/registry.h"
#include "utilities/rangeoptimiser/rangeoptimdlg.h"
#include "utilities/tooltest.h"

using D = TRangeOptimDlg;

// The line holds plain pointers to blocks of the opened document. A test that opens another
// example has to fill it again before a scan, as the fission test does.
struct GasCell : ToolTest {
    GasCell()
    {
        OpenExample("gas_cell.kpp");
        // These settings live outside the fixture, so the choices of an earlier test would
        // otherwise reach this one.
        RememberedRangeSettings() = {};
        // The casts are unchecked: the labels must name blocks of exactly these types in the
        // example.
        line = {static_cast<BLOCK_Compound*>(FindBlockByLabel("M1")),
                static_cast<BLOCK_Compound*>(FindBlockByLabel("M2")),
                static_cast<BLOCK_Wedge*>(FindBlockByLabel("W1"))};
    }
    // Gives the x of the highest point, the first one if several are equally high. The curve must
    // have points, since for an empty one the index would lie past the end.
    static double PeakOf(const Curve& curve) { return curve.x[std::ranges::max_element(curve.y) - curve.y.begin()]; }

    GasCellLine line;
    RangeOptimSettings settings;
};

TEST_F(GasCell, BestThicknessAndBestAngleAreTheBackwardOnes)
{
    const DegraderFigures figures = CalcDegraderFigures(line);
    const double normal = line.degrader->material.GetThickness();
    settings.varyAngle = 0;
    // The scan spans a tenth to either side of the calculated optimum, so the peak can fall inside
    // the range and not on its edge.
    settings.thicknessMin = 0.9 * figures.backward;
    settings.thicknessMax = 1.1 * figures.backward;
    const std::vector<Curve> curves = CurvesOf(*Scan1D(line, settings, monitor));
    ValueRange peak;
    const double highest = std::ranges::max(curves[0].y);
    for (int i = 0; i < curves[0].GetCount(); ++i) {
        // The three curves share out the arriving rate, so at each thickness they add up to the
        // whole intensity; curve 0 is the stopped part.
        ASSERT_NEAR((curves[0].y[i] + curves[1].y[i] + curves[2].y[i]) / figures.intensity_pps, 1, 1e-9);
        // The points above half the maximum span the full width at half maximum. Half of that
        // width is the tolerance for the position of the peak.
        if (curves[0].y[i] > highest / 2) peak.Include(curves[0].x[i]);
    }
    const double halfWidth = (peak.high - peak.low) / 2;
    EXPECT_GT(highest, 0.02 * figures.intensity_pps);
    EXPECT_LT(halfWidth, 0.05 * figures.backward);
    EXPECT_NEAR(PeakOf(curves[0]), figures.backward, halfWidth);

    settings.varyAngle = 1;
    // A tilted degrader of thickness t has a path of t / cos(angle): 100 at 60 degrees is 200. The
    // best angle must thus lead to the same path as the best thickness, whichever unit the
    // material is kept in. The normal thickness was read before the loop changes the unit.
    for (const int unit : {ThicknessUnit::Micron, ThicknessUnit::MicronPath}) {
        line.degrader->material.SetUnit(unit);
        const double angle = PeakOf(CurvesOf(*Scan1D(line, settings, monitor))[0]);
        EXPECT_NEAR(normal / std::cos(DegToRad(angle)), PeakOf(curves[0]), halfWidth / 2) << unit;
    }
}

TEST_F(GasCell, RatesHaveTheGainBySecondaryReactionsInTheTarget)
{
    // A new dialog is built for each reading, so the number is worked out with the option as it
    // stands at that moment.
    const auto shown = [this] { return D(host).Number(D::Intensity); };
    Options().SecondaryReactions = 0;
    const double primary_pps = shown();
    Options().SecondaryReactions = 1;
    const double all_pps = shown();
    EXPECT_GT(all_pps, 1.01 * primary_pps);
    // The list is emptied first, so that entry 0 below is the setting fragment.
    ClearCalculatedNuclei();
    CurrentNucleus() = SettingFragment();
    CalcNucleusAllMechanisms(monitor);
    EXPECT_NEAR(all_pps / CalcRateAfterBlock(CalculatedNuclei()[0], line.degrader), 1, 0.01);
}

// Three regions of abrasion-fission make 110Pd, and the one set as the main reaction makes a hundredth of it.
TEST_F(GasCell, AFragmentArrivesWithAllItsRegions)
{
    OpenExample("u238_fission.kpp");
    EnsureMainMechanismEnabled();
    ASSERT_EQ(ListEnabledMechanisms().size(), 3u);
    // The new document needs its own blocks. The line has no wedge here, which a null pointer
    // stands for.
    line = {static_cast<BLOCK_Compound*>(CreateBlock(BlockKind::Material)),
            static_cast<BLOCK_Compound*>(CreateBlock(BlockKind::Material)), nullptr};
    line.degrader->material.SetThickness(100, ThicknessUnit::MgCm2);
    line.stopper->material.SetThickness(5000, ThicknessUnit::MgCm2);
    // 46 protons and 64 neutrons make mass number 110.
    SettingFragment() = CurrentNucleus() = Creglage(46, 64);
    TuneNewLine();
    CalcNucleusAllMechanisms(monitor);
    double arriving_pps = 0;
    // The regions are separate entries of the list, so the arriving rate is their sum and not the
    // rate of one entry.
    for (const Ccalc& entry : CalculatedNuclei().nuclei) arriving_pps += CalcRateAfterBlock(entry, line.degrader);
    EXPECT_NEAR(CalcDegraderFigures(line).intensity_pps / arriving_pps, 1, 1e-6);

    // Two steps give three points, 90, 100 and 110. Point 1 is thus the thickness of 100 for which
    // the arriving rate was calculated.
    settings = {.varyAngle = 0, .steps = 2, .thicknessMin = 90, .thicknessMax = 110};
    const std::vector<Curve> curves = CurvesOf(*Scan1D(line, settings, monitor));
    EXPECT_NEAR(curves[0].y[1] / arriving_pps, 1, 0.2) << "all stop";
}

TEST_F(GasCell, AScanFromAThinDegraderKeepsItsDefect)
{
    Compound& degrader = line.degrader->material;
    degrader.SetUnit(ThicknessUnit::Micron);
    const double best_um = CalcDegraderFigures(line).backward;
    // The scan ends at the best thickness wherever it begins, so the last point is the stopped
    // rate there and must not depend on the start.
    const auto stoppedAtBest = [&](double from_um) {
        settings = {.steps = 2};
        settings.varyAngle = 0, settings.thicknessMin = from_um, settings.thicknessMax = best_um;
        return CurvesOf(*Scan1D(line, settings, monitor))[0].y.back();
    };
    const double even = stoppedAtBest(0.9 * best_um);
    degrader.SetDefect(0.05 * best_um, true);
    const double uneven = stoppedAtBest(0.9 * best_um);
    EXPECT_LT(uneven, 0.7 * even);
    // This scan starts at 0.01 of the best thickness, where the defect of 0.05 is five times the
    // thickness itself. The last point must still feel the full defect, as in the scan that
    // started at 0.9.
    EXPECT_NEAR(stoppedAtBest(0.01 * best_um) / uneven, 1, 1e-9);
}

TEST_F(GasCell, MonochromaticWedgeStopsMost)
{
    const double angle = line.degrader->material.GetAngle(), wedge = line.wedge->GetAngle();
    // Four wedge steps from -2w to 2w give the nodes -2w, -w, 0, w and 2w. The present wedge angle
    // w is therefore a node itself, and the highest cell can be compared with it to 1e-9.
    settings = {.steps = 10,
                .wedgeSteps = 4,
                .angleMin = angle - 2,
                .angleMax = angle + 2,
                .wedgeMin = -2 * wedge,
                .wedgeMax = 2 * wedge};
    const std::vector<MapCell> cells = std::get<CellMap>(Scan2D(line, settings, monitor)->panes[0].content).cells;
    // 11 angles times 5 wedges.
    ASSERT_EQ(cells.size(), 55u);
    EXPECT_NEAR(std::ranges::max(cells, {}, &MapCell::value).y, wedge, 1e-9);
}

TEST_F(GasCell, ScansLeaveTheDocumentAlsoWhenStopped)
{
    CurrentNucleus() = SettingFragment();
    CalcNucleusTransmission(monitor);
    // The saved text of the whole document is compared before and after, so a scan that leaves a
    // changed thickness, angle or unit behind is noticed.
    const std::string before = SavedText();
    D dialog(host);
    Type(dialog, D::Steps, "1");
    Press(dialog, D::Varying);
    Press(dialog, D::Calculate);
    // One step was typed, yet the curve has three points, as many as two steps give.
    EXPECT_EQ(CurvesOf(GraphsOf(dialog).at(0)->GetPlot())[0].GetCount(), 3);
    Press(dialog, D::Mode + 1);
    Press(dialog, D::Calculate);
    // The third calculation is broken off by the user. It must add no graph to the two already
    // there and must still put the document back.
    user.escapeAfter = 20;
    Press(dialog, D::Calculate);
    EXPECT_EQ(GraphsOf(dialog).size(), 2u);
    EXPECT_EQ(SavedText(), before);
}

TEST_F(GasCell, DialogRefusesSteepAnglesAndAStopperUpstream)
{
    D dialog(host);
    Type(dialog, D::Maximum, "85");
    Press(dialog, D::Calculate);
    EXPECT_EQ(user.heard,
              std::vector<std::string>{"The angle should be\nless than 80 degrees! | \"KOVA++\" -  Attention!"});
    EXPECT_FALSE(Experiment().isModified);
    Pick(dialog, D::Degrader, 1);
    EXPECT_TRUE(Experiment().isModified) << "the document keeps the choice";
    EXPECT_EQ(Settings().plots.roTilting, "M2");
    EXPECT_EQ(Settings().plots.roStopper, "??");
    EXPECT_EQ(dialog.Text(D::Backward), "N/A");
    EXPECT_FALSE(dialog.Control(D::Calculate)->isEnabled());
}
