#include "exampleplots.h"
#include "platform/files.h"
#include "plotdata/drawing/maptexts.h"
#include "plotdata/drawing/raster.h"
#include "plotdata/measure/projection.h"
#include "plotdata/measure/tables.h"
#include "testexperiment.h"

#include <gmock/gmock.h>

#include <numeric>

using Maps = TestExperiment;
using testing::ElementsAre;

static Contour GateOf(const std::vector<cPoint>& corners)
{
    Contour gate;
    for (const auto& [x, y] : corners) gate.AddPoint(x, y);
    gate.closed = true;
    return gate;
}

// In whole numbers, and along a ray that meets no corner.
static bool IsInsideExactly(const std::vector<cPoint>& corners, long x, long y)
{
    const auto side = [](long ax, long ay, long bx, long by) { return (ax * by > ay * bx) - (ax * by < ay * bx); };
    bool inside = false;
    for (size_t i = 0; i < corners.size(); ++i) {
        const cPoint a = corners[i], b = corners[(i + 1) % corners.size()];
        const long ax = a.x - x, ay = a.y - y, bx = b.x - x, by = b.y - y;
        const int turn = side(ax, ay, bx, by);
        if (turn == 0 && ax * bx + ay * by <= 0) return true;
        inside ^= turn != 0 && side(ax, ay, 1009, 1) == turn && side(1009, 1, bx, by) == turn;
    }
    return inside;
}

TEST(Gate, AgreesWithAnExactTest)
{
    EXPECT_TRUE(GateOf({{2, 3}, {4, 0}, {0, 0}, {0, 6}, {4, 6}}).IsInside(2, 1));
    EXPECT_FALSE(Contour().IsInside(0, 0));
    std::mt19937 random(5);
    for (int trial = 0; trial < 1000; ++trial) {
        std::vector<cPoint> corners(1 + trial % 9);
        for (cPoint& corner : corners) corner = {double(random() % 8), double(random() % 8)};
        const Contour gate = GateOf(corners);
        for (int x = -1; x <= 8; ++x)
            for (int y = -1; y <= 8; ++y) ASSERT_EQ(gate.IsInside(x, y), IsInsideExactly(corners, x, y)) << trial;
    }
}

TEST_F(Maps, ContourFile)
{
    const std::string path = folder + "/cut.contour";
    Contour gate = GateOf({{12.5, 100}, {-3e-7, 4}});
    ASSERT_TRUE(gate.Write(path, "first\n!second"));
    EXPECT_EQ(gate.GetName(), "cut");
    EXPECT_EQ(ReadWholeFile(path), "!first\n!second\n12.5       100       \n-3e-07     4         ");
    std::string comment;
    EXPECT_EQ(Contour::Read(path, &comment)->GetPoints(), gate.GetPoints());
    EXPECT_EQ(comment, "first\r\nsecond  ");
    EXPECT_FALSE(gate.Write(folder + "/missing/other.contour"));
    EXPECT_EQ(gate.GetName(), "cut");

    WriteWholeFile(path, "1 2\n3\nx 4\n5,6\n(7) [8]\n");
    EXPECT_THAT(Contour::Read(path)->GetPoints(), ElementsAre(cPoint{1, 2}, cPoint{5, 6}, cPoint{7, 8}));
}

// 1000 counts around (12, -3), with sigmas 2 and 1 and the correlation 0.6.
static TMyPlot CorrelatedGaussian(bool asCells)
{
    CountGrid grid(CountGrid::Holds::Spectrum, 100, {0, 25}, 80, {-10, 6});
    std::vector<MapCell> cells;
    for (int row = 0; row < 80; ++row)
        for (int column = 0; column < 100; ++column) {
            const double x = 0.125 + 0.25 * column, y = -9.9 + 0.2 * row;
            const double count =
                1000 * 0.25 * 0.2 / (2 * M_PI * 2 * 0.8) * Bell(x, 12, 2) * Bell(y, -3 + 0.3 * (x - 12), 0.8);
            grid.At(column, row) = count;
            cells.push_back({x, 0.125, y, 0.1, count});
        }
    TMyPlot pane;
    pane.SetupAxes({"x", {0, 25}}, {"y", {-10, 6}});
    if (asCells) pane.SetCellValues(cells, Scale::Log);
    else pane.content = grid;
    pane.gate = GateOf({{1, -9}, {23, -9}, {24, 0}, {23, 4}, {1, 3}});
    return pane;
}

TEST(Gate, AndProjectionsMeasureAGaussianInEveryView)
{
    for (bool asCells : {false, true}) {
        TMyPlot pane = CorrelatedGaussian(asCells);
        double mean[] = {12, -3}, sigma[] = {2, 1};
        size_t bins[] = {100, 80};
        for (const char* view : {"as made", "swapped", "and reversed"}) {
            SCOPED_TRACE(std::string(view) + (asCells ? ", cells" : ", grid"));
            if (*view == 's')
                pane.SwapAxes(), std::swap(mean[0], mean[1]), std::swap(sigma[0], sigma[1]),
                    std::swap(bins[0], bins[1]);
            if (view[1] == 'n') pane.axes.ReverseX();
            pane.ComputeContourStats();
            const ContourStatistics& s = pane.gate->statistics;
            EXPECT_NEAR(s.sum, 1000, 0.01);
            EXPECT_NEAR(s.meanX, mean[0], 1e-4);
            EXPECT_NEAR(s.meanY, mean[1], 1e-4);
            EXPECT_NEAR(s.widthX, sigma[0], 1e-4);
            EXPECT_NEAR(s.widthY, sigma[1], 1e-4);
            EXPECT_NEAR(s.momentXY, 1.2, 1e-4);
            for (int which = 0; which < 4; ++which) {
                const Curve curve = Project(pane, Projection(which)).value();
                EXPECT_EQ(curve.x.size(), bins[which % 2]);
                EXPECT_NEAR(std::reduce(curve.y.begin(), curve.y.end()), 1000, 0.01);
                EXPECT_NEAR(std::inner_product(curve.x.begin(), curve.x.end(), curve.y.begin(), 0.) / 1000,
                            mean[which % 2], 1e-3);
            }
        }
        // Half of it, by a zoom or by the gate.
        pane.SwapAxes();
        pane.gate = Contour::Rectangle(0, -10, 25, -3);
        pane.axes.Zoom(0, 0, 12. / 25, 1);
        for (Projection which : {Projection::WindowY, Projection::ContourX}) {
            const Curve half = Project(pane, which).value();
            EXPECT_NEAR(std::reduce(half.y.begin(), half.y.end()), 500, 0.01);
        }
    }
}

TEST(Projection, OfADensityKeepsItsIntegral)
{
    Plot plot;
    TMyPlot& pane = plot.AddPane();
    pane.SetupAxes({"depth", {0, 10}}, {"x", {0, 1}});
    CountGrid& grid =
        pane.content.emplace<CountGrid>(CountGrid::Holds::Density, 5, ValueRange{0, 10}, 10, ValueRange{0, 1});
    grid.legend = ClassLegendMode29{{"E", "MeV"}, {"Z", "mm"}, {"X", "cm"}};
    grid.Add(3, 0.55, 2 * 7 / (2 * 0.1));    // two rays of 7 MeV
    grid.factor = 0.5;
    pane.gate = Contour::Rectangle(0, 0, 10, 1);
    pane.ComputeContourStats();
    EXPECT_DOUBLE_EQ(pane.gate->statistics.area, 7);
    const TMyPlot projected = MakeProjectionPlot(plot, Projection::WindowX)->panes[0];
    EXPECT_THAT(std::get<CurveSet>(projected.content).curves[0].y, ElementsAre(0, testing::DoubleEq(3.5), 0, 0, 0));
    EXPECT_EQ(projected.title, "d( E [MeV] ) / d( Z [mm] ) ");
    EXPECT_EQ(projected.axes.x.title, "depth:  window projection");
}

TEST(Raster, ASingleEventStaysVisibleWhereItIs)
{
    CountGrid grid(CountGrid::Holds::Events, 1000, {0, 10}, 1000, {0, 10});
    grid.Add(2.345, 8.765);
    PlotAxes axes;
    axes.Set({0, 10}, Scale::Linear, {0, 10}, Scale::Linear);
    for (int column : {2, 7}) {
        LevelRaster expected(100);
        expected[10 + column] = 1;
        EXPECT_EQ(RasterGrid(grid, axes, 10, 10), expected);
        axes.ReverseX();
    }
}

TEST(Raster, SmoothPeaksEndAtOneSigma)
{
    PeakMap map({{5, 2, 5, 1, 110}, {1, 1, 1, 1, 1.1}}, 1e-20);    // levels 1, 10, 100
    PlotAxes axes;
    axes.Set({0, 10}, Scale::Linear, {0, 10}, Scale::Linear);
    const LevelRaster raster = RasterPeaks(map, axes, 100, 100);
    EXPECT_EQ(raster[5000 + 50], 3);
    EXPECT_EQ(raster[5000 + 68], 2);    // 110 exp(-(0.925 / 2.2)^2) = 92
    EXPECT_EQ(raster[5000 + 71], 0);
}

TEST_F(Maps, CellsFindTheirLevelsNamesAndTexts)
{
    EXPECT_FALSE(CellMap({{0, 1, 0, 1, 1}, {2, 1, 0, 1, 24}}, Scale::Log).colours.IsLog());
    TMyPlot pane;
    pane.SetupAxes({"Neutrons", {20, 30}}, {"Protons", {10, 20}});
    CellMap& map = pane.SetCellValues({{26, 0.5, 16, 0.5, 90}, {27, 0.5, 16, 0.5, 0}, {28, 0.5, 16, 0.5, NoValue},
                                       {25, 0.5, 16, 0.5, 2e-3, 12.34}}, Scale::Log);
    map.SetNuclideAxes(Axis::N, Axis::Z);
    ASSERT_EQ(map.cells.size(), 3u);
    std::vector<int> levels;
    for (const MapCell& cell : map.cells) levels.push_back(FindLevel(map.colours.GetLevels(), cell.value));
    EXPECT_THAT(levels, ElementsAre(16, -1, 0));

    EXPECT_EQ(MakeReadout(pane, 27, 16)[0].text, "Neu=27");
    pane.SwapAxes();
    EXPECT_EQ(MakeReadout(pane, 16.4, 25.6)[0].text, Celement(16, 26).GetName(10));
    EXPECT_EQ(MakeReadout(pane, 16.4, 25.6)[1].text, "9e+1 mb");
    map.SetShowCellLabels(true);
    EXPECT_THAT(MakeCellValueText(map, map.cells[0], "sec"), testing::StartsWith("1.5 m"));
    EXPECT_EQ(MakeCellValueText(map, map.cells[2], "sec"), "12.3%");

    WriteWholeFile(folder + "/a.isolist", "\"Stable\" 255\n\"half\n\"no colour\"\nno class\n\"lost\" 1\n");
    const std::vector<color35_class> classes = ReadChartClasses(folder + "/a.isolist");
    ASSERT_EQ(classes.size(), 4u);
    EXPECT_EQ(classes[0].name, "Stable");
    EXPECT_EQ(classes[0].colour, PlotColour::Red);
    EXPECT_EQ(classes[3].colour, (Colour{48, 48, 48}));
}

TEST(Readout, ChannelsAreWholeNumbers)
{
    TMyPlot pane;
    pane.SetupAxes({"Energy", {0, 100}}, {"dE", {0, 100}});
    pane.content.emplace<PeakMap>();
    pane.axes.x.calibration.emplace().calibration.SetDirect(0.5, 10);    // MeV
    EXPECT_EQ(MakeReadout(pane, 60.1, 5)[6].text, "X=100");
    EXPECT_EQ(MakeReadout(pane, 9.9, 5)[6].text, "X=0");
}

TEST(ColourLegend, TellsNeighbouringLevelsApart)
{
    const struct { double low, high; Scale scale; const char* first; } cases[] = {
        {1.2, 1.2e16, Scale::Log, "1e+0"}, {300, 3000, Scale::Log, "2.5e+2"}, {100, 100.34, Scale::Linear, "100"},
        {2e5, 3e5, Scale::Linear, "2e+5"}};
    for (const auto& [low, high, scale, first] : cases) {
        TMyPlot pane;
        pane.SetCellValues({{0, 1, 0, 1, low}, {2, 1, 0, 1, high}}, scale);
        const std::vector<LegendBox> boxes = MakeColourLegend(pane);
        EXPECT_EQ(boxes[0].text, first);
        EXPECT_TRUE(std::ranges::adjacent_find(boxes, {}, &LegendBox::text) == boxes.end()) << low;
    }
}

TEST(BinTable, OfEventsHoldsCountsWhateverThePaneMeasures)
{
    CountGrid grid(CountGrid::Holds::Events, 2, {0, 2}, 1, {0, 1});
    grid.Add(1.2, 0);
    Plot plot{PlotKind::MonteCarloEnvelope};
    plot.AddPane().content = grid;
    EXPECT_THAT(WriteTable(plot, 0), testing::EndsWith("Value [counts]\n1.5\t0.5\t1\n"));
}

TEST(PeakList, HasTheEnabledPeaksFirst)
{
    const PeakMap map(
        {{.x = 1, .sigmaX = 2, .y = 3, .sigmaY = 4, .value = 5, .name = "1", .label = "off", .enabled = false},
         {.x = 10, .sigmaX = 2, .y = 30, .sigmaY = 4, .value = 50, .name = "2", .label = "on", .count = 7}},
        0);
    EXPECT_THAT(WritePeakList(map),
                testing::EndsWith("Good\n2,      50.0,      0.0,    10.0,    30.0,    2.00,    4.00,  7, on,  1"
                                  "\n1,       5.0,      0.0,     1.0,     3.0,    2.00,    4.00,  0, off,  0"));
}
