#include "exampleplots.h"
#include "plotdata/drawing/curvepath.h"
#include "plotdata/drawing/interpolation.h"
#include "plotdata/measure/curvestatistics.h"
#include "plotdata/measure/tables.h"

#include <gmock/gmock.h>

#include <sstream>

using enum CurveMethod;

static Curve CurveOf(const std::vector<cPoint>& points, const char* legend = "a")
{
    Curve curve(legend);
    for (const auto& [x, y] : points) curve.Add(x, y);
    return curve;
}

static Plot PlotOf(std::vector<Curve> curves, CurveMethod method)
{
    Plot plot;
    TMyPlot& pane = plot.AddPane();
    pane.SetupAxes({"x", GetXRange(curves)}, {"y", GetYRange(curves)});
    pane.SetCurves(std::move(curves), {.method = method});
    return plot;
}

TEST(CurveStatistics, OfAGaussian)
{
    for (const std::vector<double>& grid : {LinearGrid(0, 6, 64), LogGrid(0.5, 6, 100), LinearGrid(6, 0, 64)}) {
        Curve curve = BellCurve(grid, 3, 0.5, 2);
        curve.y[1] = NoValue;
        curve.y[2] = -1e-9;
        const CurveStatistics s = MeasureCurve(curve).value();
        EXPECT_NEAR(s.mean, 3, 0.03);
        EXPECT_NEAR(s.deviation, 0.5, 0.005);
        EXPECT_NEAR(s.fwhm, 1.177, 0.012);
        EXPECT_NEAR(s.area, 2.507, 0.025);
        EXPECT_NEAR(s.maximum, 2, 0.02);
        EXPECT_NEAR(s.leftSigma, 0.5, 0.03);
    }
    EXPECT_NEAR(MeasureCurve(BellCurve(LinearGrid(0, 6e-12, 64), 3e-12, 5e-13))->deviation, 5e-13, 5e-15);
}

TEST(CurveStatistics, ListLeavesOutEmptyCurves)
{
    const Plot plot =
        PlotOf({CurveOf({{0, 0}, {1, 0}}), CurveOf({{0, 0}, {1, 4}, {2, 0}}, "$48$Ca behind the last slits")}, Line);
    const std::vector<std::string> lines = MakeStatisticsLines(plot, 0);
    ASSERT_EQ(lines.size(), 6u);
    EXPECT_THAT(lines[5], testing::StartsWith("02|  48Ca behind the l| +1.0000e+00 | +1.0000e+00 | 4.000e+00 |"));
    EXPECT_EQ(lines[5].size(), lines[3].size());
}

TEST(CurveTable, KeepsNegativeValuesGapsAndSmallAbscissae)
{
    Curve curve = CurveOf({{0, -1}, {2e-9, -2}, {4e-9, NoValue}, {6e-9, 1}, {8e-9, 3}});
    curve.weight = 2;
    for (CurveMethod method : {TwoPoints, ThreePoints, Spline})
        EXPECT_EQ(WriteTable(PlotOf({curve}, method), 0),
                  "x\ta\n0.000000\t-2        \n1e-09\t-3        \n2e-09\t-4        \n3e-09\t-\n4e-09\t-\n5e-09\t-\n"
                  "6e-09\t2         \n7e-09\t4         \n8e-09\t6         \n");

    Curve measured = CurveOf({{1.5, -7}}, " ");
    measured.yError = {0.5};
    EXPECT_EQ(
        WriteTable(PlotOf({CurveOf({{0, NoValue}, {1, 2}}), measured}, Line), 0),
        "x1\ta\tx2\tY\tERR_Y\t\n0.000000\t-\t1.500000\t-7        \t0.5       \t\n1.000000\t2         \t-\t-\t-\t\n");
}

TEST(CurveTable, HoldsNarrowCurvesBesideWideOnes)
{
    // widths, from a three-hundredth of the view to one that no even grid resolves
    for (const double narrow : {1., 0.05, 1e-6})
        for (const Scale scale : {Scale::Linear, Scale::Log}) {
            SCOPED_TRACE(narrow);
            const auto bell = [](double centre, double sigma) {
                return BellCurve(LinearGrid(centre - 7 * sigma, centre + 7 * sigma, 64), centre, sigma, 1 / sigma);
            };
            Plot plot = PlotOf({bell(50, 9), bell(31.4, narrow), bell(77.7, 1.3 * narrow)}, TwoPoints);
            plot.panes[0].axes.y.SetScale(scale);
            std::istringstream table(WriteTable(plot, 0));
            std::string line;
            std::getline(table, line);
            double before[4] = {}, area[4] = {}, highest[4] = {};
            for (int rows = 0; std::getline(table, line); ++rows) {
                ASSERT_LT(rows, 30000);
                std::istringstream cells(line);
                double value[4] = {};
                for (std::string cell; double& v : value) cells >> cell, v = std::strtod(cell.c_str(), nullptr);
                for (int i = 1; rows > 0 && i < 4; ++i) {
                    area[i] += (value[0] - before[0]) * (value[i] + before[i]) / 2;
                    highest[i] = std::max(highest[i], value[i]);
                }
                std::copy(value, value + 4, before);
            }
            const double sigma[4] = {0, 9, narrow, 1.3 * narrow};
            for (int i = 1; i < 4; ++i) {
                EXPECT_NEAR(area[i], std::sqrt(2 * M_PI), 0.02) << i;
                EXPECT_NEAR(highest[i] * sigma[i], 1, 0.02) << i;
            }
        }
}

TEST(CurveInterpolation, FollowsKnownFunctions)
{
    Curve sine(""), parabola(""), decay("");
    for (double x : LogGrid(1, 1 + 2 * M_PI, 30)) {
        sine.Add(x, std::sin(x - 1));
        parabola.Add(x, -x * x);
        decay.Add(x, std::exp(-5 * x));
    }
    for (double x : {1.3, 2.9, 5.7}) {
        EXPECT_NEAR(CurveStretch::Split(sine, Spline)[0].GetValue(x), std::sin(x - 1), 1e-4);
        EXPECT_NEAR(CurveStretch::Split(parabola, ThreePoints)[0].GetValue(x), -x * x, 1e-10);
        EXPECT_NEAR(CurveStretch::Split(decay, TwoPoints, Scale::Log)[0].GetValue(x) / std::exp(-5 * x), 1, 1e-10);
    }
    // A yield does not swing below zero beside a peak.
    EXPECT_EQ(CurveStretch::Split(CurveOf({{0, 0}, {1, 0}, {2, 9}, {3, 0}}), Spline)[0].GetValue(0.6), 0);
}

TEST(CurvePath, BreaksAtGapsAndIsCutAtTheFrame)
{
    PlotAxes axes;
    axes.Set({0, 10}, Scale::Linear, {0, 10}, Scale::Linear);
    for (CurveMethod method : {Line, TwoPoints, ThreePoints, Spline, HorizontalSteps, VerticalSteps})
        EXPECT_EQ(TraceCurve(CurveOf({{1, 1}, {2, 2}, {3, NoValue}, {4, 4}, {5, 5}}), method, axes).size(), 2u)
            << int(method);

    const std::vector<PathPiece> path = TraceCurve(CurveOf({{-10, 0}, {10, 10}, {20, 0}}), Line, axes);
    ASSERT_FALSE(path.empty());
    EXPECT_EQ(path[0][0], (cPoint{0, 0.5}));
    EXPECT_EQ(path[0][1], (cPoint{1, 1}));

    axes.Set({1e-3, 1e3}, Scale::Log, {0, 10}, Scale::Linear);
    const PathPiece piece = TraceCurve(CurveOf({{1e-3, 1}, {1, 2}, {1e3, 3}}), TwoPoints, axes).at(0);
    for (size_t i = 1; i < piece.size(); ++i) EXPECT_LT(piece[i].x - piece[i - 1].x, 0.01);
}

TEST(CurvePath, ThinningKeepsASpike)
{
    PathPiece piece;
    for (double x : LinearGrid(0, 0.999, 100000)) piece.push_back({x, 0.5});
    piece[54321].y = 0.9;
    const cPoint spike = piece[54321];
    ThinToColumns(piece, 100);
    EXPECT_LE(piece.size(), 400u);
    EXPECT_THAT(piece, testing::Contains(spike));
}
