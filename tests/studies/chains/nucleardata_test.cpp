#include "studies/chains/nucleardata.h"

#include "nucdata/decay/fissionbarrier.h"
#include "nucdata/tables/nuclearproperties.h"
#include "studies/chains/chainsetup.h"
#include "studies/chains/facilityrates.h"
#include "studies/chains/systematics.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

TEST_F(ChainPlots, TwoNeutronsCostWhatEachOfThemCosts)
{
    const DataPlotChoice chart{{Axis::Z, Axis::N, true}, {2, 110}};
    const CellMap one = MapOf(MakePropertyPlot(Property::S1n, chart)), two = MapOf(MakePropertyPlot(Property::S2n, chart));
    EXPECT_NEAR(ValueAt(one, 20, 28), 9.953, 0.003);
    EXPECT_NEAR(ValueAt(one, 2, 3), -0.735, 0.03) << "5He is unbound";
    int compared = 0;
    for (const MapCell& cell : two.cells) {
        const double last = ValueAt(one, cell.x, cell.y), before = ValueAt(one, cell.x, cell.y - 1);
        if (!HasValue(last) || !HasValue(before)) continue;
        EXPECT_NEAR(cell.value, last + before, 0.002) << "Z " << cell.x << " N " << cell.y;
        ++compared;
    }
    EXPECT_GT(compared, 2500);
}

TEST_F(ChainPlots, EveryKindOfChainFindsTheSameNucleus)
{
    for (int kind = Axis::Z; kind <= Axis::Nminus2Z; ++kind)
        for (int axis = Axis::Z; axis <= Axis::Nminus2Z; ++axis) {
            if (axis == kind) continue;
            SCOPED_TRACE(std::string(ChainAxisNames[kind].name) + " against " + ChainAxisNames[axis].name);
            const int chain = AxisValue(20, 28, kind), x = AxisValue(20, 28, axis);
            const Plot curve = MakePropertyPlot(Property::S1n, {{kind, axis, false}, {chain, chain}});
            const Plot map = MakePropertyPlot(Property::S1n, {{kind, axis, true}, {chain - 1, chain + 1}});
            EXPECT_NEAR(ValueAt(CurvesOf(curve).at(0), x), 9.953, 0.003);
            EXPECT_NEAR(ValueAt(MapOf(map), chain, x), 9.953, 0.003);
        }
}

TEST_F(ChainPlots, AllDataSetsShareOneChain)
{
    const Plot plot = MakePropertyPlot(Property::MassExcess, {{Axis::Z, Axis::A}, {20, 30}, {.firstSet = 5}});
    const std::vector<Curve> curves = CurvesOf(plot);
    ASSERT_GE(curves.size(), 4u);
    for (const Curve& curve : curves) {
        EXPECT_NEAR(ValueAt(curve, 44), -41.47, curve.yError.empty() ? 8 : 0.01) << curve.legend;
        EXPECT_EQ(curve.yError.empty(), curve.legend.starts_with("Calculation"));
    }
    EXPECT_EQ(plot.lines[0] + plot.lines[1], "<All methods>Z=20");
}

TEST_F(ChainPlots, FissionBarriersAreThoseThatWereMeasured)
{
    Options().FissionBarrierFactor = 1;
    const DataPlotChoice chart{{Axis::Z, Axis::N, true}, {80, 100}, {.firstSet = 4}};
    const CellMap map = MapOf(MakeFissionBarrierPlot(chart));
    // inner or outer barrier, whichever is higher: Nuclear Data Sheets 110 (2009) 3107
    const struct { int Z, N; double barrier_MeV; } measured[] = {{90, 142, 6.7}, {92, 146, 6.3}, {94, 146, 6.05}};
    for (const auto& [Z, N, barrier_MeV] : measured) EXPECT_NEAR(ValueAt(map, Z, N), barrier_MeV, 0.1) << Z;
    EXPECT_GT(ValueAt(map, 82, 126), 20) << "a closed shell";

    // Where a model knows no barrier there is none in the plot, and a difference is that of both models.
    const DataPlotChoice potassium{{Axis::Z, Axis::A}, {19, 19}, {.firstSet = 7}},
        calcium{{Axis::N, Axis::Z}, {22, 22}, {.difference = true, .firstSet = 1, .secondSet = 0}};
    EXPECT_EQ(CurvesOf(MakeFissionBarrierPlot(potassium)).size(), 7u);
    const Curve difference = CurvesOf(MakeFissionBarrierPlot(calcium)).at(0);
    EXPECT_EQ(ValueAt(difference, 18), NoValue) << "Barfit begins at potassium";
    EXPECT_NEAR(ValueAt(difference, 20), FissionBarrier(42, 20, 0, -1, 1) - FissionBarrier(42, 20, 0, -1, 0), 1e-9);
}

TEST_F(ChainPlots, TheSpreadOfADifferenceCountsTheNucleiShown)
{
    const DataSetChoice stable{.difference = true, .firstSet = 0, .secondSet = 4, .decayFilter = IsotopeCode::Stable + 1};
    const Plot plot = MakePropertyPlot(Property::MassExcess, {{Axis::Z, Axis::A}, {8, 8}, stable});
    const Curve oxygen = CurvesOf(plot).at(0);
    const double squares = std::pow(ValueAt(oxygen, 16), 2) + std::pow(ValueAt(oxygen, 17), 2) + std::pow(ValueAt(oxygen, 18), 2);
    EXPECT_EQ(ValueAt(oxygen, 19), NoValue);
    EXPECT_THAT(plot.lines[2], HasSubstr("Npoints=3"));
    EXPECT_NEAR(std::stod(plot.lines[2].substr(6)), std::sqrt(squares / 2), 0.001);
    EXPECT_EQ(plot.lines[1], "Z=8;     decay mode: Stable");
}

TEST_F(ChainPlots, HalfLives)
{
    const CellMap map = MapOf(MakeHalfLifePlot({{Axis::Z, Axis::A, true}, {2, 27}}));
    EXPECT_NEAR(ValueAt(map, 27, 60), 1.663e8, 1e6);
    EXPECT_EQ(ValueAt(map, 2, 5), NoValue) << "unbound";
    const auto carbon = std::ranges::find_if(map.cells, [](const MapCell& cell) { return cell.x == 6 && cell.y == 13; });
    EXPECT_EQ(carbon->value, 1e20);
    EXPECT_NEAR(carbon->extra, 1.07, 0.03) << "abundance";

    // Brown's formula against the measured half-lives: some are shorter, and none is "stable" minus a number.
    const Plot difference = MakeAlphaHalfLifePlot({{Axis::Z, Axis::A}, {84, 84}, {.difference = true, .firstSet = 4, .secondSet = 1}});
    EXPECT_FALSE(difference.panes[0].axes.y.IsLog());
    const ValueRange span = GetYRange(CurvesOf(difference));
    EXPECT_LT(span.low, 0);
    EXPECT_GT(span.low, -1e19);
    EXPECT_EQ(CurvesOf(MakeFissionHalfLifePlot({{Axis::Z, Axis::A}, {100, 100}, {.firstSet = 6}})).size(), 6u);
}

TEST_F(ChainPlots, QValuesOfFragments)
{
    // mass excesses: 48Ca -44.225, 9Be 11.348, 42S -17.638, 15O 2.856 MeV
    const PlotTypeChoice isotopes{Axis::Z, Axis::A};
    EXPECT_NEAR(ValueAt(CurvesOf(MakeSystematicsPlot(Systematics::Qg, isotopes, {16, 16}, {})).at(0), 42), -26.587, 0.01);
    const Plot plot = MakeSystematicsPlot(Systematics::Qgg, isotopes, {14, 16, 2}, {});
    EXPECT_NEAR(ValueAt(CurvesOf(plot).at(1), 42), -18.095, 0.01);
    EXPECT_EQ(plot.lines[1], "$48$Ca + $ 9$Be -> Z=14-16 even");
}

TEST_F(ChainPlots, FacilityListsSayThatTheyAreCalculated)
{
    const std::string colours = Paths().decayModeListFile;
    for (Facility facility : {Facility::ZARL, Facility::VEDO, Facility::ISOL}) {
        const std::optional<Plot> plot = MakeFacilityRatesPlot(facility, FacilityMap::Rates, user);
        ASSERT_TRUE(plot);
        EXPECT_THAT(plot->lines[0], HasSubstr("Not published rates"));
        EXPECT_GT(ValueAt(MapOf(*plot), 82, 50), 1e4 * ValueAt(MapOf(*plot), 50, 28)) << "132Sn against 78Ni";
    }
    const CellMap beams = MapOf(MakeFacilityRatesPlot(Facility::VEDO, FacilityMap::Beams, user).value());
    const auto sulphur = std::ranges::find_if(beams.cells, [](const MapCell& cell) { return cell.x == 26 && cell.y == 16; });
    EXPECT_EQ(beams.classes.at(beams.cellClasses.at(sulphur - beams.cells.begin())).name, "48Ca");

    const auto countNew = [&](BeamTime time) {
        const CellMap map = MapOf(MakeReachableIsotopesPlot(time, user).value());
        return std::ranges::count(map.cellClasses, IsotopeCode::Reachable - 1);
    };
    EXPECT_EQ(countNew({1e-30, 1}), 0) << "known emitters of delayed neutrons are no new isotopes";
    EXPECT_GT(countNew({1, 1}), countNew({1, 1000}));
    EXPECT_EQ(Paths().decayModeListFile, colours);
    EXPECT_TRUE(user.heard.empty());

    Paths().programBinDir = folder;
    EXPECT_FALSE(MakeFacilityRatesPlot(Facility::ZARL, FacilityMap::Rates, user));
    EXPECT_THAT(user.heard.at(0), HasSubstr("File is absent!"));
}
