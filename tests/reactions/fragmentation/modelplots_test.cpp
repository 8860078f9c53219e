/*
 * Builds plots of nuclear models without drawing them and checks the numbers in their curves, map
 * cells and axes against hand calculations. Much of the input is global state: a test first sets
 * beam, target, fragment and options, then calls a Make function, which takes what it is not
 * passed from that state. The content of a pane is a variant of curves or map cells, so a test has
 * to ask for the kind it expects. The chart tests at the end pass in lists of nuclei instead.
 */
#include "evaporation/evaporationplots.h"
#include "evaporation/excitednucleus.h"
#include "nucdata/reglage.h"
#include "nucdata/tables/isotopemap.h"
#include "plotdata/chains/plottype.h"
#include "reactions/crosssectionchart.h"
#include "reactions/fragmentation/convolutionplots.h"
#include "reactions/fragmentation/excitationplot.h"
#include "reactions/fragmentwidth.h"
#include "reactions/fusion/deexcitationchannels.h"
#include "reactions/fusion/fusionplots.h"
#include "reactions/fusion/partialwaves.h"
#include "reactions/reactionnew.h"

#include "beamontarget.h"

#include <algorithm>
#include <numeric>

namespace {

// Sets the fragment to Z = 16, N = 26 before each test, which is where the mass 42 in the width of
// the analysis test comes from.
struct ModelPlots : BeamOnTarget {
    ModelPlots() { SettingFragment() = Creglage(16, 26); }
    // The reference points into the plot, so the plot has to be a named variable that outlives it.
    // A pane that holds a map makes std::get throw, which fails the test.
    static const std::vector<Curve>& CurvesOf(const Plot& plot, int pane = 0)
    {
        return std::get<CurveSet>(plot.panes[pane].content).curves;
    }
};

TEST_F(ModelPlots, GaussianGivesItsCoefficientBackAtEveryEnergy)
{
    for (double energy : {50, 1000}) {
        SetBeam(20, 28, energy);
        Options().Asymmetry = energy > 100 ? 20 : 0;
        const Plot plot = MakeMomentumDistributionPlot();
        const std::vector<Curve>& curves = CurvesOf(plot);
        // The asymmetry is a percentage taken off the right side: 90 x (1 - 20/100) = 72, while 0
        // leaves 90.
        EXPECT_EQ(curves[1].legend, energy > 100 ? "Gaussian    : S0(FWHM)=90, S0(right side)=72 "
                                                 : "Gaussian    : S0(FWHM)=90, S0(right side)=90 ");
        // A rectangle sum that takes its step from the first two points, so it needs evenly spaced
        // x. The weight belongs in it because y is stored unscaled.
        const auto area = [](const Curve& c) {
            return c.weight * (c.x[1] - c.x[0]) * std::reduce(c.y.begin(), c.y.end());
        };
        EXPECT_NEAR(area(curves[0]) / area(curves[1]), 1, 0.01);
        // The larger weight is scaled to 100, and which of the two curves that is may change with
        // the energy.
        EXPECT_NEAR(std::max(curves[0].weight, curves[1].weight), 100, 1e-9);
    }
}

TEST_F(ModelPlots, AnalysisHoldsEveryKnownNucleusOfAChain)
{
    size_t known = 0;
    // The comparison adds 0 or 1 for each N, up to and including MaxN.
    for (int N = 0; N <= MaxN; ++N)
        known += GetIsotopeCodeZN(16, N) > 0 && GetIsotopeCodeZN(16, N) != IsotopeCode::Unbound;
    const Plot map = MakeConvolutionAnalysisPlot({.twoDimensional = true}, {.first = 16, .last = 16, .method = 9});
    const std::vector<MapCell>& cells = std::get<CellMap>(map.panes[0].content).cells;
    // At least, not exactly: the map may also hold nuclei that the isotope table does not know.
    EXPECT_GE(cells.size(), known);
    // tau = 3 sqrt(42 x 21.2 MeV)
    EXPECT_NEAR(std::ranges::find(cells, 42, &MapCell::y)->value, 89.5, 1);
}

TEST_F(ModelPlots, OnlyMassesThatACollisionLeavesHavePoints)
{
    SetBeam(92, 146, 1000);
    const Plot plot = MakePrefragmentExcitationPlot(Celement(88, 138));
    // Each y is the cross section in mb for one mass, so the plain sum below is the total, without
    // a step width: 10 x pi x 9.59^2 = 2889 mb, where 10 turns fm^2 into mb.
    const Curve& rings = CurvesOf(plot, 2)[1];
    EXPECT_GT(rings.x.front(), 180) << "beryllium cuts a sixth out of uranium";
    // 238 - 1: a collision removes at least one nucleon, so the beam's own mass gets no point.
    EXPECT_EQ(rings.x.back(), 237);
    // All rings together fill the disc of the two sharp radii, 7.30 and 2.29 fm.
    EXPECT_NEAR(std::reduce(rings.y.begin(), rings.y.end()), 10 * M_PI * 9.59 * 9.59, 15);
}

TEST_F(ModelPlots, AllHaveFiniteAxesAndValuesFarFromTheUsualCase)
{
    const struct { const char* what; int Z, N; double energy; int targetZ, targetA; bool channelsOff; } cases[] = {
        {"deuteron", 1, 1, 10, 4, 9, false},
        {"proton", 1, 0, 10, 29, 63, false},
        {"uranium on beryllium", 92, 146, 1000, 4, 9, false},
        {"far below the barrier", 20, 28, 1, 82, 208, false},
        {"element 114", 20, 28, 5.1, 94, 244, false},
        {"all channels off", 8, 8, 6, 20, 40, true}};
    for (const auto& c : cases) {
        // The reset comes first, so that the channels switched off in one case do not reach
        // another; the changes of the case itself have to follow it.
        Settings() = {};
        if (c.channelsOff) std::ranges::fill(Settings().evaporation.channel, 0);
        SetBeam(c.Z, c.N, c.energy);
        SetTarget(c.targetZ, c.targetA);
        // One proton and one neutron less than the beam, but never below a proton: uranium gives
        // (91, 145), while deuteron and proton both give (1, 0).
        const Celement fragment(std::max(c.Z - 1, 1), std::max(c.N - 1, 0));
        SettingFragment() = fragment;
        // Constructed after beam and target are set, since it is passed neither of them.
        const ReactionNew reaction(0);
        const PartialWaves waves = ComputePartialWaves(reaction);
        const PlotTypeRange chains{.first = 1, .last = 3, .method = 7};
        // All plots of a case are built before the first one is checked. The value() call throws
        // if no channels come back, so even the case with all channels off has to yield a result.
        for (const Plot& plot :
             {MakePartialCrossSectionPlot(reaction, waves), MakeFusionBarrierPlot(reaction),
              MakeFusionProbabilityPlot(reaction, ComputeDeexcitationChannels(reaction, waves).value()),
              MakeFusionPotentialPlot(reaction), MakeFusionPotentialMap(reaction), MakeBassFusionPlot(reaction),
              MakeMomentumDistributionPlot(), MakeConvolutionAnalysisPlot({}, chains),
              MakeConvolutionAnalysisPlot({.twoDimensional = true}, chains), MakeLevelDensityPlot(reaction.compound),
              MakeLevelDensityPlot(fragment), MakeDecayWidthPlot(reaction.compound), MakeDecayWidthPlot(fragment),
              MakePrefragmentExcitationPlot(fragment)})
            for (const TMyPlot& pane : plot.panes) {
                SCOPED_TRACE(std::string(c.what) + ": " + plot.title + ", " + pane.title);
                for (const PlotAxis* axis : {&pane.axes.x, &pane.axes.y}) {
                    // One test covers both ends: an infinite or NaN end makes the difference
                    // infinite or NaN.
                    EXPECT_TRUE(std::isfinite(axis->GetHigh() - axis->GetLow()));
                    EXPECT_LT(axis->GetLow(), axis->GetHigh());
                    // A logarithmic axis may span many decades, so the limit on the span is for
                    // linear ones.
                    EXPECT_TRUE(axis->IsLog() || axis->GetHigh() - axis->GetLow() < 1e8);
                }
                // Null for a pane with a map, whose cell values are not examined here.
                if (const auto* set = std::get_if<CurveSet>(&pane.content))
                    for (const Curve& curve : set->curves) {
                        // A single infinite or NaN ordinate spoils the sum, so the points need no
                        // loop of their own. An empty curve sums to 0 and passes.
                        EXPECT_TRUE(std::isfinite(curve.weight * std::reduce(curve.y.begin(), curve.y.end())))
                            << curve.legend;
                    }
            }
    }
}

TEST_F(ModelPlots, ChartOfAListShowsThePresentMechanismAndItsCompoundNucleus)
{
    CSfile list;
    list.ReadText("!Gemini 1 1 1 1 1 1\n!PACE4 68 96 60.5 820 2 71\n66 92 5 0 R0\n67 91 7 0 R0\n20 20 9 0 R1\n");
    const Plot plot = MakeCrossSectionChart(list, CSfileMode::CrossSections, {"a.cs4", list.GetComment()}).value();
    EXPECT_EQ(plot.title, "Cross-sections (PACE4)");
    EXPECT_EQ(plot.lines[1], "Excitation energy 60.5 MeV;   Max.compound nucleus spin 71.0 hbar");
    // Two of three rows: the one tagged R1 is left out under the mechanism set at this point.
    EXPECT_EQ(std::get<CellMap>(plot.panes[0].content).cells.size(), 2u);
    // 1.1 beyond the 96 of the PACE4 line, although the rows shown end at 92: the axis makes room
    // for the compound nucleus.
    EXPECT_NEAR(plot.panes[0].axes.x.GetHigh(), 97.1, 1e-9);

    // The comment handed over decides the title, not the one inside the list, and the word PACE4
    // without its numbers is not enough.
    EXPECT_EQ(MakeCrossSectionChart(list, CSfileMode::CrossSections, {"a.cs4", "!PACE4 run of May\r\n"})->title,
              "Cross-sections");

    Options().mechanism = Mechanism::TwoBody;
    // No row belongs to this mechanism, so the result is empty rather than a chart without cells.
    EXPECT_FALSE(MakeCrossSectionChart(list, CSfileMode::CrossSections, {}));
}

TEST_F(ModelPlots, ChartOfAnInitialSetJoinsTheWindowsOfANucleus)
{
    // Cross sections 1 and 3 add up to 4. The excitation is the mean of the window centres
    // weighted by them: (1 x 10 + 3 x 50) / 4 = 40.
    const std::vector<ExcitedNucleus> set = {{20, 27, 1, 0, 20, WindowShape::Rectangle}, {20, 27, 3, 40, 60}};
    const ChartSource source{"/data/a.csev", "!first\r\n!\r\n!second\r\n", ProjectileMark::On};
    for (auto [mode, value] : {std::pair(CSfileMode::CrossSections, 4), {CSfileMode::WithExcitation, 40}}) {
        const Plot plot = MakeCrossSectionChart(set, mode, source).value();
        const std::vector<MapCell>& cells = std::get<CellMap>(plot.panes[0].content).cells;
        ASSERT_EQ(cells.size(), 1u);
        EXPECT_DOUBLE_EQ(cells[0].value, value);
        // The directory, the leading exclamation marks and the line ends are dropped. The bare "!"
        // takes up no line, or "second" would not be among the first three.
        EXPECT_EQ(plot.lines[0] + plot.lines[1] + plot.lines[2], "input file: \"a.csev\"firstsecond");
        EXPECT_EQ(plot.panes[0].xMarker.centre, 28);
    }
}

}    // namespace
