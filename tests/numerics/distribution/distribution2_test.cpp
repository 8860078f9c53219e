/*
 * Tests distributions whose points may lie at uneven distances: ordering, repair of the grid,
 * interpolation, moments, and the change to another variable. Small helpers build a distribution
 * from two lists and hand its axis and values back as vectors for comparison. Many cases run on a
 * falling axis or on an uneven grid too, because there the weight of a point depends on its
 * neighbours. The last tests draw random points from such distributions. They fix the seed first,
 * since their tolerances are statistical.
 */
#include "numerics/distribution/distribution2.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "numerics/distribution/distribution2p.h"
#include "numerics/distribution/montecarloplot.h"
#include "numerics/random.h"
#include "numerics/rayrandom.h"
#include "platform/novalue.h"
#include "platform/options.h"

using testing::DoubleNear;
using testing::ElementsAre;
using testing::Pointwise;

namespace {

// Both lists need the same length: the distribution gets only pointers and takes its number of
// points from x. Its last argument counts steps, hence one less than the points.
distribution2 Make(const std::vector<double>& x, const std::vector<double>& v)
{
    distribution2 d(0, 1, static_cast<int>(x.size()) - 1);
    d.SetXArray(x.data());
    d.SetValues(v.data());
    return d;
}

// The last index is itself a point, so the end of the range lies one behind it.
std::vector<double> Axis(const distribution2& d) { return {d.GetAxis(), d.GetAxis() + d.GetLastIndex() + 1}; }
std::vector<double> Values(const distribution2& d) { return {d.GetValues(), d.GetValues() + d.GetLastIndex() + 1}; }

// Five sigmas to each side of the mean, with the height 1, so the area is sigma x sqrt(2 pi) and
// not 1.
distribution2 Gauss(double mean, double sigma, int n)
{
    distribution shape(0, 1, n);
    shape.FillGauss(-5 * sigma, 5 * sigma, mean, sigma);
    return distribution2(shape);
}

}    // namespace

TEST(Distribution2, Order)
{
    // The result is 1 for rising, -1 for falling and 0 for unordered. Equal neighbours do not
    // disturb a rising order, and a constant array counts as rising.
    const auto direction = [](std::vector<double> x) { return GetArrayDirection(x.data(), static_cast<int>(x.size())); };
    EXPECT_EQ(direction({1, 2, 2, 3}), 1);
    EXPECT_EQ(direction({1, 3, 2}), 0);
    EXPECT_EQ(direction({3, 2, 1}), -1);
    EXPECT_EQ(direction({5, 5, 5}), 1);

    distribution2 d = Make({3, 1, 2}, {30, 10, 20});
    // The edges are the smallest and largest abscissa, not the first and the last, so they are
    // right before sorting too.
    EXPECT_EQ(d.GetLowEdge(), 1);
    EXPECT_EQ(d.GetHighEdge(), 3);
    EXPECT_TRUE(d.SortByX());
    EXPECT_THAT(Axis(d), ElementsAre(1, 2, 3));
    EXPECT_THAT(Values(d), ElementsAre(10, 20, 30));
    // True means that something was moved, so a second call has nothing to report.
    EXPECT_FALSE(d.SortByX());
    d.SetX(0, 9);
    EXPECT_EQ(d.GetHighEdge(), 9) << "a single abscissa counts at once";

    double values[] = {30, 10, 20};
    short ranks[3];
    SortRanks(3, values, ranks);
    EXPECT_THAT(values, ElementsAre(10, 20, 30));
    // The ranks tell where an element went, not where it came from: 30 stood first and is now at
    // place 2, 10 went to 0 and 20 to 1.
    EXPECT_THAT(ranks, ElementsAre(2, 0, 1));
}

TEST(Distribution2, RegularGrid)
{
    distribution2 d = Make({5, 1, 1, 0, -777}, {6, 2, 4, 1, 99});
    // Makes the last abscissa undefined. Its value 99 must not leave a trace in the result.
    d.SetX(4, NoValue);
    d.Regularize();
    // the undefined point is gone, both points at 1 are one
    EXPECT_EQ(d.GetXmin(), 0);
    EXPECT_EQ(d.GetMax(), 5);
    EXPECT_EQ(d.Interpolate(1), 3);

    d = Make({0, 1, 1, 5}, {1, 2, 4, 6});
    d.Regularize();
    // The two points at 1 are merged, and the gap from there to 5 is filled. The step is twice the
    // range over the three original intervals, 2 x 5 / 3 = 10/3, which leads to 1 + 10/3 = 13/3.
    EXPECT_THAT(Axis(d), Pointwise(DoubleNear(1e-12), {0.0, 1.0, 13 / 3.0, 5.0}));

    d = Make({-9, -8, -7, -1}, {1, 1, 1, 1});    // the gap is filled in steps of 16/3
    d.Regularize();
    EXPECT_THAT(Axis(d), Pointwise(DoubleNear(1e-12), {-9.0, -8.0, -7.0, -5 / 3.0, -1.0}));

    d = Make({2, 2, 2}, {1, 2, 6});
    d.Regularize();
    EXPECT_THAT(Axis(d), ElementsAre(2));
    EXPECT_THAT(Values(d), ElementsAre(3)) << "all at one place become one point";
}

TEST(Distribution2, ValuesBetweenPoints)
{
    const distribution2 square = Make({0, 1, 3}, {0, 1, 9});
    // The three points lie on a parabola, so method 3 finds 4 at x = 2. Method 2 draws the line
    // from (1, 1) to (3, 9) and gets 5.
    EXPECT_DOUBLE_EQ(square.InterpolateBracket(2, 3, false, false), 4);
    EXPECT_DOUBLE_EQ(square.InterpolateBracket(2, 2, false, false), 5);

    // a curve on a grid that widens by a factor of 30
    std::vector<double> x(121), v(121);
    BuildEnergyGrid(x.data(), 121, 100, 1, false);
    EXPECT_EQ(x.front(), 1);
    EXPECT_NEAR(x.back(), 100, 0.001);
    for (int i = 0; i <= 120; i++) v[i] = 1e6 * std::pow(x[i], -3);
    distribution2 up = Make(x, v);
    // The same curve stored from right to left, to show that the search for the interval works on
    // a falling axis as well.
    distribution2 down = up;
    std::vector<double> xDown(x.rbegin(), x.rend()), vDown(v.rbegin(), v.rend());
    down.SetXArray(xDown.data());
    down.SetValues(vDown.data());
    struct Case { int method; bool log; double tolerance; };
    for (const Case c : {Case{2, false, 0.05}, {2, true, 0.02}, {3, true, 1e-3}, {4, false, 0.01}}) {
        for (const double place : {2.03, 5.0, 17.7, 60.0}) {
            SCOPED_TRACE(testing::Message() << "method " << c.method << (c.log ? " in logarithms" : "") << " at " << place);
            const double expected = 1e6 * std::pow(place, -3);
            EXPECT_NEAR(up.Interpolate(place, c.method, c.log), expected, c.tolerance * expected);
            EXPECT_NEAR(down.Interpolate(place, c.method, c.log), expected, c.tolerance * expected);
        }
        // Below the first point, which lies at 1, there is no extrapolation.
        EXPECT_EQ(up.Interpolate(0.9, c.method, c.log), 0);
        EXPECT_EQ(up.Interpolate(x[7], c.method, c.log), v[7]) << "a point is a point";
    }
    EXPECT_GT(up.SplineValue(1 - 1e-9), 0) << "rounding at the edge is forgiven";
    // A distance of 1e-9 from the edge counts as rounding, but 1e-7 is already outside.
    EXPECT_EQ(up.SplineValue(1 - 1e-7), 0);
}

TEST(Distribution2, BeyondTheEdgesTheLineToTheMiddleGoesOn)
{
    const distribution2 d = Make({0, 1, 4, 5, 10}, {2, 9, 10, 1, 40});
    // The line runs from the edge to the middle point (4, 10). On the left its slope is (10 - 2) /
    // 4 = 2, which gives 2 - 2 = 0 at -1. On the right it is 5, which gives 40 + 10 = 50 at 12.
    // The neighbours 9 and 1 have no influence.
    EXPECT_DOUBLE_EQ(d.ValueExtrapolated(-1), 0);
    EXPECT_DOUBLE_EQ(d.ValueExtrapolated(12), 50);
}

TEST(Distribution2, Measures)
{
    distribution2 box = Make({0, 1, 3}, {1, 1, 1});
    EXPECT_DOUBLE_EQ(box.Integral(), 3);
    // Points must be weighted with the width they stand for. The plain mean of 0, 1 and 3 would be
    // 1.33.
    EXPECT_DOUBLE_EQ(box.GetMean(), 1.5);
    EXPECT_DOUBLE_EQ(box.GetAverageValue(), 1);

    // the same Gaussian on an even grid and on one that is dense on one side
    distribution2 even = Gauss(20, 2, 200);
    distribution2 uneven(10, 30, 200);
    // The first step is 0.007 wide and the last one 0.15, so a sum without the widths would pull
    // the mean down.
    for (int i = 0; i <= 200; i++) uneven.SetX(i, 10 + 20 * std::pow(i / 200.0, 1.5));
    uneven.UpdateLimits();
    uneven.SampleFrom(even, 4, false, true, false);
    for (distribution2* d : {&even, &uneven}) {
        EXPECT_NEAR(d->GetMean(), 20, 0.01);
        EXPECT_NEAR(d->GetSigma(), 2, 0.01);
        EXPECT_NEAR(d->GetFWHM(), 2 * 2.3548, 0.01);
        EXPECT_NEAR(d->GetLeftSigmaFromHalfMax(), 2, 0.05);
        EXPECT_NEAR(d->Integral(), 2 * std::sqrt(2 * std::numbers::pi), 0.01);
        EXPECT_NEAR(d->IntegralBetween(18, 22) / d->Integral(), 0.6827, 1e-3);
        d->NormalizeIntegral(7);
        EXPECT_NEAR(d->Integral(), 7, 1e-9);
        EXPECT_NEAR(d->IntegralUniform(false), 7, 1e-3);
        // One cell belongs to each of the 201 points, the two at the ends included, and together
        // they must make up the whole integral.
        double cells = 0;
        for (int i = 0; i <= 200; i++) cells += d->CellIntegral(i, false);
        EXPECT_NEAR(cells, 7, 1e-3);
    }
}

TEST(Distribution2, AxisOperations)
{
    distribution2 d = Make({0, 1, 3}, {5, 7, 6});
    d.SwapAxes();
    // The former values are now the axis, in their unsorted order. Sorting here would keep the
    // second swap from restoring the distribution.
    EXPECT_THAT(Axis(d), ElementsAre(5, 7, 6));
    d.SwapAxes();
    d.ScaleAxis(-2, true);
    // A negative factor turns the order round, 0, -2, -6. The flag has it reversed again, and the
    // values go along with their points.
    EXPECT_THAT(Axis(d), ElementsAre(-6, -2, 0));
    EXPECT_THAT(Values(d), ElementsAre(6, 7, 5));
    d.ShiftAxis(1);
    EXPECT_THAT(Axis(d), ElementsAre(-5, -1, 1));
    std::vector<double> taken(3);
    d.TakeXArray(taken.data());
    EXPECT_THAT(taken, ElementsAre(-5, -1, 1));
    // The distribution gave its free abscissae away and is left with even steps between the same
    // ends, from -5 to 1.
    EXPECT_THAT(Axis(d), ElementsAre(-5, -2, 1));

    // operations of the base keep the free abscissae in step with the points
    distribution other(0, 8, 4);
    other.AddConstant(1);
    d.Assign(other);
    EXPECT_THAT(Axis(d), ElementsAre(0, 2, 4, 6, 8));
    distribution& base = d;
    // The assignment goes through the base class and changes the number of points. The axis has to
    // follow, or old abscissae would stay with new values.
    base = distribution(0, 2, 2);
    EXPECT_THAT(Axis(d), ElementsAre(0, 1, 2));
    d.Assign(other);
    d.FillRamp(0, 0, 1, 1);
    EXPECT_THAT(Axis(d), ElementsAre(0, 0.25, 0.5, 0.75, 1));
}

TEST(Distribution2, SumOnACommonGrid)
{
    const distribution2 low = Gauss(5, 1, 100), high = Gauss(12, 1.5, 100), empty(0, 90, 8);
    const distribution2* const list[] = {&low, &high, &empty};
    const double weights[] = {1, 3, 5};
    for (const int gridMode : {0, 1}) {
        distribution2 sum(0, 1, 200);
        // Each component counts with its weight, not with its own area: 1 + 3 = 4 in total and (5
        // + 3 x 12) / 4 = 10.25 for the mean. The empty one adds nothing despite its weight of 5,
        // and its range up to 90 must not stretch the grid.
        sum.SumOf(3, list, 2, false, gridMode, weights);
        EXPECT_NEAR(sum.Integral(), 4, 0.01) << gridMode;
        EXPECT_NEAR(sum.GetMean(), 10.25, 0.04) << gridMode;
        EXPECT_LT(sum.GetHighEdge(), 20);
    }
}

// Energy to momentum, to a mirrored scale, to a coarse grid: what is in a distribution stays in it.
TEST(ChangeOfVariable, KeepsTheIntegral)
{
    const distribution2 energy = Gauss(50, 4, 128);
    struct Case { const char* what; double (*f)(double); double mean; };
    // The mean of a curved function is not the function of the mean. For 1000/E the spread adds
    // the factor 1 + (4/50)^2, which makes 20.13 out of 20.
    const Case cases[] = {{"square root", [](double E) { return std::sqrt(E); }, std::sqrt(50)},
                          {"falling", [](double E) { return 1000 / E; }, 20.1},
                          {"stretched", [](double E) { return 3 * E - 7; }, 143}};
    for (const Case& c : cases) {
        for (const int mode : {0, 1}) {
            SCOPED_TRACE(c.what);
            distribution2 d = energy;
            std::vector<double> newX = Axis(d);
            for (double& x : newX) x = c.f(x);
            // The result is the share of the content that arrived on the new axis, and 1 means
            // that nothing was lost.
            EXPECT_EQ(d.ChangeVariable(newX.data(), mode), 1);
            EXPECT_NEAR(d.Integral(), energy.Integral(), 0.01 * energy.Integral());
            EXPECT_NEAR(d.GetMean(), c.mean, 0.01 * c.mean);
            // A falling function turns the axis round, which the stored direction has to reflect.
            EXPECT_EQ(d.GetDirection(), newX[0] < newX[128] ? 1 : -1);
        }
    }

    distribution2 d = energy;
    std::vector<double> newX = Axis(d);
    for (double& x : newX) x -= 50;
    // The shifted Gaussian is centred on 0. What falls below 0 is cut off, and the axis then
    // begins there.
    EXPECT_NEAR(d.ChangeVariable(newX.data(), 0), 0.5, 0.01) << "half of it lies above 0";
    EXPECT_EQ(d.GetLowEdge(), 0);
    distribution2 mirrored = energy;
    for (double& x : newX) x = -x + 4;    // one sigma more above 0
    EXPECT_NEAR(mirrored.ChangeVariable(newX.data(), 0), 0.8413, 0.01);

    distribution2 empty(0, 1, 128);
    EXPECT_EQ(empty.ChangeVariable(newX.data(), 0), 0);
}

TEST(ChangeOfVariable, NarrowPeakOnACoarseGrid)
{
    distribution2 peak = Make({10.2, 10.22, 10.24, 10.26, 10.28}, {0, 0, 8, 0, 0});
    const std::vector<double> newX = {10.2, 10.22, 10.24, 10.26, 10.28}, grid = {0, 9, 11, 20, 30};
    peak.ChangeVariable(newX.data(), 2, grid.data());
    // Here the value itself is shared out, not the area. The peak at 10.24 lies 0.62 of the way
    // from 9 to 11, so 8 x 0.38 = 3.04 goes to the left neighbour and 4.96 to the right, together
    // 8 again.
    EXPECT_THAT(Values(peak), Pointwise(DoubleNear(1e-9), {0.0, 3.04, 4.96, 0.0, 0.0}));

    peak = Make({10.2, 10.22, 10.24, 10.26, 10.28}, {0, 0, 8, 0, 0});
    const std::vector<double> below = {0, 1, 2, 3, 4};
    peak.ChangeVariable(newX.data(), 2, below.data());
    EXPECT_EQ(peak.GetMaxValue(), 0) << "nothing of it lies on the grid";
}

TEST(ChangeOfVariable, WhereTheNewVariableTurnsBack)
{
    // an angle that is largest in the middle: both branches end up on the same places
    distribution2 d(-1, 1, 200);
    d.AddConstant(1);
    std::vector<double> newX = Axis(d);
    // The new variable rises from 0 to 1 and falls back to 0, so most places are reached twice and
    // the contributions have to be added.
    for (double& x : newX) x = 1 - x * x;
    EXPECT_EQ(d.ChangeVariable(newX.data(), 1), 1);
    EXPECT_NEAR(d.Integral(), 2, 0.02);
    EXPECT_NEAR(d.Interpolate(0.5), 1 / std::sqrt(0.5), 0.05);    // 2 / |dy/dx| = 1 / sqrt(1 - y)
}

TEST(RandomDraws, FollowTheirDistribution)
{
    SeedRandom(1);
    distribution gauss(0, 1, 128);
    gauss.FillGauss(-8, 8, 30, 2);
    // The table covers the range of the Gaussian it is built from, in 128 steps, and each call of
    // Sample below gives one place.
    const distribution2P table(128, gauss.GetLowEdge(), gauss.GetHighEdge(), LinearMethod, false, gauss);
    constexpr int Draws = 200000;
    double sum = 0, squares = 0;
    for (int i = 0; i < Draws; i++) {
        const double x = table.Sample();
        sum += x;
        squares += (x - 30) * (x - 30);
    }
    // The mean of 200000 draws scatters by 2 / sqrt(200000) = 0.0045, so the tolerance leaves more
    // than four times that.
    EXPECT_NEAR(sum / Draws, 30, 0.02);
    EXPECT_NEAR(std::sqrt(squares / Draws), 2, 0.02);

    distribution2P cells(3);
    distribution weights(0, 3, 3);
    for (const int i : {1, 2, 3}) weights.SetBin(i, i == 3 ? 2 : 1);
    cells.InitUnit(LinearMethod, false, weights);
    // The axis holds the running sum of the weights, scaled to end at 1: 1, 1 and 2 of a total of
    // 4 give 0.25, 0.5 and 1. The first point keeps the weight 0.
    EXPECT_THAT(Axis(cells), ElementsAre(0, 0.25, 0.5, 1));
}

TEST(MonteCarloPlot, PointsOfTheSelectedPlane)
{
    SeedRays(2);
    // Each array gives the weights of the three cells in one plane. In the first plane cell 1 is
    // three times as probable as cell 0, and cell 2 does not occur.
    const double fragments[] = {1, 3, 0}, isomers[] = {0, 0, 2}, none[] = {0, 0, 0};
    const double* const planes[] = {fragments, isomers, none};
    MonteCarloPlot plot(3, false, planes);
    const distribution2 shape = Gauss(0, 1, 64);
    double medianX, medianY;
    for (const int compression : {0, 2}) {    // 0 has no meaning and counts as none
        Options().MCtransform = compression;
        for (int cell = 0; cell < 3; cell++) {
            distribution2 x = shape, y = shape;
            x.ShiftAxis(10 * cell);
            y.ShiftAxis(-10 * cell);
            plot.AddSample(cell, shape, shape, x, y, 0.3, 0.4, 0.4, 0.3, medianX, medianY);
        }
        // The medians are those of cell 1, although cell 2 came last. A cell without weight in the
        // selected plane is passed over and leaves them unchanged.
        EXPECT_NEAR(medianX, 10, 0.2);
        EXPECT_NEAR(medianY, -10, 0.2);
    }
    int second = 0;
    double x, y, squares = 0;
    for (int i = 0; i < 40000; i++) {
        const int cell = plot.DrawPoint(x, y);
        ASSERT_TRUE(cell == 0 || cell == 1);
        // Only cells 0 and 1 can come up, so adding the number of the cell counts the draws of
        // cell 1. Their share must be 3 / (1 + 3).
        second += cell;
        squares += std::pow(x - 10 * cell, 2);
    }
    EXPECT_NEAR(second / 40000.0, 0.75, 0.01);
    // The variances add up: 1 from the shape, 0.09 and 0.16 from the blurs of 0.3 and 0.4.
    EXPECT_NEAR(std::sqrt(squares / 40000), std::sqrt(1.25), 0.05) << "width of the shape and of the blur";

    EXPECT_EQ(plot.SelectPlane(2), 0) << "without weights";
    EXPECT_EQ(plot.SelectPlane(1), 1);
    // The plane can be selected, as cell 2 has weight there, but its shapes were passed over while
    // the first plane was active. Such a draw returns -1 and sets the coordinates to 0.
    EXPECT_EQ(plot.DrawPoint(x, y), -1) << "its cell was never filled";
    EXPECT_EQ(x, 0);
}

// The draw that chose a rare nucleus must not decide its place: a flat spectrum stays flat.
TEST(MonteCarloPlot, ARareNucleusFillsItsWholeSpectrum)
{
    SeedRays(6);
    Options().MCtransform = 1;
    // The second nucleus is hit about once in a million draws. If the same random number also gave
    // the place, only a sliver of its range would be left, and the points would crowd together.
    const double share[] = {1, 1e-6};
    const double* const planes[] = {share, share, share};
    MonteCarloPlot plot(2, false, planes);
    distribution flat(0, 1, 64);
    flat.AddConstant(1);
    const distribution2 places(0, 1, 64);
    double median;
    plot.AddSample(1, flat, flat, places, places, 0, 0, 0, 0, median, median);    // the other one is never looked at

    constexpr int Points = 100;
    double x, y, sum[2] = {}, squares[2] = {};
    // The loop counts hits, not draws, and needs about 1e8 draws for its 100 points.
    for (int found = 0; found < Points;) {
        if (plot.DrawPoint(x, y) != 1) continue;
        ++found;
        for (const auto& [axis, value] : {std::pair{0, x}, {1, y}}) {
            sum[axis] += value;
            squares[axis] += value * value;
        }
    }
    for (const int axis : {0, 1}) {
        const double mean = sum[axis] / Points;
        // 100 points of a flat spectrum from 0 to 1 have a mean that scatters by 0.289 / 10 =
        // 0.029. The width is checked too, as points crowded around the middle would pass the test
        // of the mean.
        EXPECT_NEAR(mean, 0.5, 0.1);
        EXPECT_NEAR(std::sqrt(squares[axis] / Points - mean * mean), 1 / std::sqrt(12.), 0.06);
    }
}
