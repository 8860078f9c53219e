#include "beamline/blocks/block_compound.h"
#include "beamline/calcblock.h"
#include "beamline/plotblocks.h"
#include "exampleplots.h"
#include "examplesetup.h"
#include "plotdata/measure/curvestatistics.h"
#include "studies/panes/curveswithshares.h"
#include "studies/panes/identificationpeaks.h"
#include "testexperiment.h"
#include "transport/registry.h"

using Panes = TestExperiment;

static Ccalc Fragment(int Z, int N, int mechanism, double transmission)
{
    Ccalc fragment(Z, N);
    fragment.ResizeResults();
    fragment.SetMechanism(mechanism);
    fragment.Put(ColTotalTransmission, transmission);
    fragment.Put(ColRate, 100 * transmission);
    return fragment;
}

TEST(SumOfCurves, HasTheSumOfTheAreas)
{
    std::vector<Curve> members;
    for (double centre : {-40, 0, 55})
        members.push_back(BellCurve(LinearGrid(centre - 0.5, centre + 0.5, 32), centre, 0.1, 2));
    members.push_back(BellCurve(LinearGrid(20, 21, 4), 20, 1e9));    // cut off by slits: a rectangle
    const Curve sum = SumCurves({&members[0], &members[1], &members[2], &members[3]});
    EXPECT_NEAR(MeasureCurve(sum)->area, 3 * 2 * 0.1 * std::sqrt(2 * M_PI) + 1, 1e-4);
}

TEST_F(Panes, ReactionsOfANucleusShareACurveWhenSummed)
{
    OpenExample();
    const Ccalc first = Fragment(16, 26, 0, 0.2), second = Fragment(16, 26, 3, 0.6), other = Fragment(15, 25, 0, 0);
    const std::vector<double> grid = LinearGrid(-5, 5, 64);
    const std::vector<FragmentCurve> curves{{BellCurve(grid, 0, 1, 3), &first}, {BellCurve(grid, 0, 1), &other},
                                            {BellCurve(grid, 0, 1), &second}};
    TMyPlot pane;
    pane.SetupAxes({"", {-5, 5}}, {"", {0, 3.2}});
    EXPECT_EQ(SetCurvesWithShares(pane, curves, -1).curves.size(), 3u);

    Options().plotReactionMode = 2;
    const CurveSet set = SetCurvesWithShares(pane, curves, ColTotalTransmission);
    ASSERT_EQ(set.curves.size(), 2u);
    EXPECT_EQ(set.curves[0].legend, Celement(16, 26).GetName(10) + ":30.0%");
    EXPECT_EQ(set.curves[1].legend, Celement(15, 25).GetName(10));
    EXPECT_TRUE(set.curves[0].settingFragment);
    EXPECT_FALSE(set.curves[1].settingFragment);
    EXPECT_NEAR(pane.axes.y.GetHigh(), 4.4, 1e-9);
}

TEST_F(Panes, IdentificationShowsTheChosenReaction)
{
    OpenExample();
    const Ccalc made = Fragment(16, 26, 0, 0.22), fissioned = Fragment(16, 26, 3, 0.6);
    std::vector<FragmentSpot> spots(50, {&made, 1, 2, 3, 4});
    spots.push_back({&fissioned, 1, 2, 3, 4});
    TMyPlot pane;
    EXPECT_FALSE(BuildIdentificationPeaks(pane, spots).identification);    // too many for labels

    Options().plotReactionMode = 0;
    PeakMap& map = BuildIdentificationPeaks(pane, spots);
    ASSERT_EQ(map.peaks.size(), 50u);
    EXPECT_TRUE(map.identification);
    EXPECT_DOUBLE_EQ(map.colours.logBase, 20);
    EXPECT_EQ(map.FindPeak(2.9, 6.9), 0);
    map.SelectPeakValue(PeakValue::IsomerRate);
    EXPECT_EQ(map.FindPeak(1, 3), -1);
    EXPECT_EQ(map.colours.logBase, Settings().plots.threshold);
}

// The three regions of abrasion-fission make ellipses at nearly the same place, in any order.
TEST_F(Panes, TheStrongestPeakIsOnTop)
{
    const auto peak = [](double value, double sigma) { return MapPeak{1, sigma, 1, sigma, value}; };
    PeakMap map({peak(5, 1), peak(1.35e4, 1), peak(9e-3, 1), peak(1000, 0.1)}, 1e-5);
    EXPECT_EQ(map.ListRings().back().peak, &map.peaks[1]);
    EXPECT_EQ(map.FindPeak(1.05, 1), 1);
    map.peaks[1].enabled = false;
    EXPECT_EQ(map.FindPeak(1.05, 1), 3);
    EXPECT_EQ(map.FindPeak(1.5, 1), 0);

    // The outer rings of a strong peak stand for less than the middle of a weaker one.
    map.peaks[1].enabled = true;
    map.rings = 4;
    map.peaks[3].x = 4.5;
    EXPECT_EQ(map.FindPeak(4.5, 1), 3);
    EXPECT_EQ(map.FindPeak(4, 1), 1);
}

TEST_F(Panes, YieldGateIsCountedWithoutFittingConstraints)
{
    CreateDefaultSetup();
    ResetLine();
    BLOCK* first = CreateBlock(BlockKind::Drift);
    CreateBlock(BlockKind::Fit);
    BLOCK *gate = CreateBlock(BlockKind::Drift), *last = CreateBlock(BlockKind::Drift);
    Settings().plots.yieldGate = "a1";
    EXPECT_EQ(GetYieldGateBlock(first), nullptr);
    Settings().plots.useYieldGate = 1;
    EXPECT_EQ(GetYieldGateBlock(first), gate);
    for (const BLOCK* block : {gate, last}) EXPECT_EQ(GetYieldGateBlock(block), nullptr);
    for (const char* none : {"D1", "A3", "A-1", ""}) {
        Settings().plots.yieldGate = none;
        EXPECT_EQ(GetYieldGateBlock(first), nullptr) << none;
    }
}

TEST_F(Panes, IonsThatMissADetectorAreNotImplanted)
{
    CreateDefaultSetup();
    const BLOCK* detector = CreateBlock(BlockKind::Material);
    ResultColumns().Rebuild();
    Ccalc record = Fragment(16, 26, 0, 1);
    record.SetResultsToOne();
    record.SetMechanism(0);
    record.PutOfBlock(*detector, BlockColUnstopped, 0.2);
    record.PutOfBlock(*detector, BlockColXSpace, 0.5);
    record.PutOfBlock(*detector, BlockColYSpace, 0.25);
    EXPECT_NEAR(CalcImplantationRateInBlock(record, detector) / CalcRateAfterBlock(record, detector), 0.1, 1e-12);
}
