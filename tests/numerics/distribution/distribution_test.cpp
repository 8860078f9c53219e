/*
 * Checks a curve held as values on an evenly spaced axis against means, widths, areas and
 * interpolations that can be worked out by hand. Short lists go in through Make and come back
 * through Values, while smooth shapes come from fills such as FillGauss, which also set the axis.
 * The tests then move the axis, change the values or the grid, or combine several curves, and
 * compare with the exact result. The dump test also works through the global options and paths.
 */
#include "numerics/distribution/distribution.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>
#include <fstream>
#include <functional>
#include <numbers>
#include <sstream>

#include <unistd.h>

#include "platform/novalue.h"
#include "platform/options.h"
#include "platform/paths.h"

using testing::DoubleNear;
using testing::ElementsAre;
using testing::Pointwise;

namespace {

// The constructor takes the last index, not the count, so five values on 0 to 4 lie one apart. The
// list must not be empty: a last index of -1 asks for the default 64.
distribution Make(double xmin, double xmax, const std::vector<double>& values)
{
    distribution d(xmin, xmax, static_cast<int>(values.size()) - 1);
    d.SetValues(values.data());
    return d;
}

std::vector<double> Values(const distribution& d)
{
    return {d.GetValues(), d.GetValues() + d.GetLastIndex() + 1};
}

}    // namespace

TEST(Distribution, NewOnes)
{
    EXPECT_EQ(distribution(0, 1, -1).GetLastIndex(), 64) << "the program-wide number of points";
    // A range of no width is opened to bins of 1e-5. Ten of them make 1e-4, half on each side of
    // zero and not of 5.
    distribution point(5, 5, 10);
    EXPECT_DOUBLE_EQ(point.GetBinWidth(), 1e-5);
    EXPECT_DOUBLE_EQ(point.GetXmin(), -5e-5);
    EXPECT_DOUBLE_EQ(point.GetMax(), 5e-5);
    EXPECT_EQ(point.GetMean(), NoValue);
    EXPECT_EQ(point.GetNameOrDefault(), "unit");
    EXPECT_EQ(point.GetLabelOrDefault(), "dim");
}

// What the shapes are by definition: mean, rms width, full width at half maximum and area.
TEST(Distribution, MeasuresOfKnownShapes)
{
    using Fill = std::function<void(distribution&)>;
    struct Case { const char* what; Fill fill; double mean, sigma, fwhm, integral; };
    const double rootTwoPi = std::sqrt(2 * std::numbers::pi);
    // All heights are 1, so a Gaussian has the area sigma * sqrt(2 pi). For the split one the mean
    // square is (1 * 1 + 3 * 9) / 4 = 7, less the squared mean. The ramp rises from 0 to 6 and has
    // its mean at two thirds. The two boxes are 4 and 10 wide with middles 2 and 15, so the
    // difference has mean 13 and the variances add.
    const Case cases[] = {
        {"Gaussian", [](auto& d) { d.FillGauss(-20, 20, 7, 3); }, 7, 3, 3 * 2.3548, 3 * rootTwoPi},
        {"Gaussian between limits", [](auto& d) { d.FillGaussRange(30, -10, 7, 3); }, 7, 3, 3 * 2.3548, 3 * rootTwoPi},
        // two halves, means -+ sqrt(2/pi) of their widths, shares 1 : 3
        {"split Gaussian", [](auto& d) { d.FillAsymGauss(-10, 20, 0, 1, 3); }, 2 * std::sqrt(2 / std::numbers::pi),
         std::sqrt(7 - 4 * 2 / std::numbers::pi), 2 * 2.3548, 2 * rootTwoPi},
        {"box", [](auto& d) { d.FillRectangle(12, 5); }, 5, 12 / std::sqrt(12), 12, 12},
        {"sharp box", [](auto& d) { d.FillRectangleSharp(12, 5); }, 5, 12 / std::sqrt(12), 12, 12},
        {"ramp", [](auto& d) { d.FillUnitRamp(6, 0, true); }, 4, std::sqrt(2), 3, 3},
        {"difference of two boxes", [](auto& d) { d.FillTwoRectangles(0, 4, 10, 20); }, 13,
         std::sqrt((16 + 100) / 12.0), 10, 10},
        {"box folded with a Gaussian", [](auto& d) { d.FillRectangleGauss(30, -5, 2); }, -5,
         std::sqrt(900 / 12.0 + 4), 30, 30},
    };
    for (const int points : {64, 256}) {
        for (const Case& c : cases) {
            SCOPED_TRACE(std::string(c.what) + ", " + std::to_string(points) + " points");
            distribution d(0, 1, points);
            c.fill(d);
            // Errors shrink with the grid step: a sigma of 3 allows 0.14 on 64 points and 0.035 on
            // 256.
            const double tolerance = c.sigma * 3.0 / points;
            d.ResetStatistics();
            EXPECT_NEAR(d.GetMean(), c.mean, tolerance);
            EXPECT_NEAR(d.GetSigma(), c.sigma, tolerance);
            EXPECT_NEAR(d.GetFWHM(), c.fwhm, 4 * tolerance);
            EXPECT_NEAR(d.Integral(), c.integral, c.integral * 3 / points);
            EXPECT_NEAR(d.GetMaxValue(), 1, 0.01);
        }
    }
}

// The grid is laid so that both edges hit a point. The 60 intervals between indices 2 and 62 make
// the step 1 and leave two points outside at each end, where the rounded edge runs out.
TEST(Distribution, SmoothedBoxStandsOnItsNominalEdges)
{
    distribution d(0, 1, 64);
    d.FillRectangle(60, 0);
    EXPECT_DOUBLE_EQ(d.GetBinX(2), -30);
    EXPECT_DOUBLE_EQ(d.GetBinX(62), 30);
    EXPECT_EQ(d.GetValueAt(2), 0.5);
    EXPECT_EQ(d.GetValueAt(64), 0.001959877);
    EXPECT_EQ(d.GetValueAt(61), 1 - 0.0625959368);
}

TEST(Distribution, ExtremesCountAPlateauAtItsMiddle)
{
    // The top covers indices 1 to 3. In the third case the lowest points are 1 and 2, and their
    // middle 1.5 is rounded down.
    EXPECT_EQ(Make(0, 4, {1, 3, 3, 3, 2}).GetMaxIndex(), 2);
    EXPECT_EQ(Make(0, 4, {0, 0, 0, 0, 0}).GetMaxIndex(), 2);
    EXPECT_EQ(Make(0, 4, {5, 1, 1, 7, 9}).GetMinIndex(), 1);
    const distribution scan = Make(0, 4, {-777, 2, 8, 3, -777});
    EXPECT_EQ(scan.GetMinDefinedValue(), 2);
    EXPECT_EQ(scan.SumValues(), 13);
}

TEST(Distribution, NegativeValues)
{
    // The -1 has no weight in the mean: (1 * 2 + 2 * 2) / 4 = 1.5. Counted as it stands it would
    // give 2.
    distribution d = Make(0, 2, {-1, 2, 2});
    EXPECT_DOUBLE_EQ(d.GetMean(), 1.5);
    EXPECT_EQ(d.GetValueAt(0), 0);
    d.SetValueAt(1, -3);
    EXPECT_EQ(d.GetValueAt(1), 0);
    d.SetBin(1, -777);
    EXPECT_EQ(d.GetValueAt(1), -777);

    // A negative point between two positive ones takes their average, (1 + 3) / 2, and not zero.
    d = Make(0, 2, {1, -1, 3});
    d.ClampNegative();
    EXPECT_THAT(Values(d), ElementsAre(1, 2, 3));
    d = Make(0, 5, {0, 4, 0, 0, 2, 0});
    // Only the two zeros between 4 and 2 are filled, with a tiny positive value. Those at the ends
    // stay, and the result counts the filled ones.
    EXPECT_EQ(d.FillInnerZeros(), 2);
    EXPECT_THAT(Values(d), ElementsAre(0, 4, 2e-10, 2e-10, 2, 0));
}

TEST(Distribution, MovingTheAxisMovesMeanAndWidth)
{
    distribution d(0, 1, 64);
    d.FillGauss(-10, 10, 5, 2);
    d.ShiftAxis(1);
    d.ScaleAxis(-2, false);
    EXPECT_EQ(d.GetDirection(), -1);
    // The first pass reads the measures on the descending axis. Normalize then makes the axis
    // ascend, and the second pass must find the same numbers.
    for (int pass = 0; pass < 2; pass++) {
        EXPECT_NEAR(d.GetMean(), -12, 1e-9);
        EXPECT_NEAR(d.GetSigma(), 4, 1e-4);
        d.Normalize();    // and the same when computed again
        EXPECT_EQ(d.GetDirection(), 1);
    }
    d.ScaleAxis(0.5, true);
    EXPECT_NEAR(d.GetMean(), -6, 1e-9);
    EXPECT_NEAR(d.GetSigma(), 2, 1e-4);
    // A plain product would put the mean at -6e-9, but it has to stay at -6.
    d.ScaleAxis(1e-9, false);
    EXPECT_NEAR(d.GetMean(), -6, 1e-9) << "a vanishing factor leaves a narrow peak";
    EXPECT_LT(d.GetHighEdge() - d.GetLowEdge(), 3e-5);
}

TEST(Distribution, PointsAroundAPlace)
{
    // The step is 1, so places and indices agree. The result is 0 at the first point, 1 between
    // two points and -1 outside, where lo and hi are not looked at.
    distribution d(0, 10, 10);
    int lo, hi;
    EXPECT_EQ(d.FindIndexRange(0, lo, hi), 0);
    EXPECT_EQ(lo, 0);
    EXPECT_EQ(hi, 1);
    EXPECT_EQ(d.FindIndexRange(3.2, lo, hi), 1);
    EXPECT_EQ(lo, 3);
    EXPECT_EQ(hi, 4);
    EXPECT_EQ(d.FindIndexRange(11, lo, hi), -1);
    EXPECT_EQ(d.IndexOf(2.5), 3);
    EXPECT_EQ(d.IndexOf(-4), 0);
    EXPECT_EQ(d.IndexOf(44), 10);
}

TEST(Distribution, ValuesBetweenPoints)
{
    const distribution two = Make(0, 1, {2, 8});
    EXPECT_DOUBLE_EQ(two.Value(0.5), 5);
    EXPECT_DOUBLE_EQ(two.Value(0.5, LinearMethod, true), 4);
    const distribution edge = Make(-1, 2, {0, 0, 8, 4});
    // A zero has no logarithm, so beside a positive value it enters as 4e-15. Between two zeros
    // the result is exactly 0.
    EXPECT_NEAR(edge.Value(0.5, LinearMethod, true), std::sqrt(4e-15 * 8), 1e-12);
    EXPECT_EQ(edge.Value(-0.5, LinearMethod, true), 0);

    // Polynomials that each method must reproduce; the spline away from its straightened ends.
    const auto line = [](double x) { return 3 + 2 * x; };
    const auto parabola = [](double x) { return 1 + x * x; };
    // Its logarithm, 3 - x * x, is a parabola, so four points can reproduce it.
    const auto decay = [](double x) { return std::exp(3 - x * x); };
    struct Case { const char* what; int method; bool log; std::function<double(double)> f; double tolerance; };
    const Case cases[] = {{"line", LinearMethod, false, line, 1e-12},
                          {"parabola", FourPointMethod, false, parabola, 1e-12},
                          {"Gaussian in logarithms", FourPointMethod, true, decay, 1e-9},
                          {"line by the spline", SplineMethod, false, line, 1e-12},
                          {"parabola by the spline", SplineMethod, false, parabola, 1e-3}};
    for (const Case& c : cases) {
        for (const bool descending : {false, true}) {
            SCOPED_TRACE(std::string(c.what) + (descending ? ", descending" : ""));
            distribution d(descending ? 4 : 0, descending ? 0 : 4, 20);
            for (int i = 0; i <= 20; i++) d.SetBin(i, c.f(d.GetBinX(i)));
            for (const double x : {0.0, 0.07, 1.5, 2.3, 3.99, 4.0}) {
                // Only the parabola by the spline has a tolerance above 1e-6, so it alone is
                // relaxed to 0.01 near the ends. Where f(x) exceeds 1 the tolerance becomes
                // relative, as for the Gaussian, which is about 20 at x = 0.
                const double tolerance = x < 1 || x > 3 ? std::max(c.tolerance, c.tolerance > 1e-6 ? 0.01 : 0) : c.tolerance;
                EXPECT_NEAR(d.Value(x, c.method, c.log), c.f(x), tolerance * std::max(1.0, c.f(x))) << "at " << x;
            }
            EXPECT_EQ(d.Value(-0.01, c.method, c.log), 0);
            EXPECT_EQ(d.Value(4.01, c.method, c.log), 0);
        }
    }
}

// Counted in steps, the end of a range is missed by a rounding error on every other grid.
TEST(Distribution, TheLastPointOfAGridBelongsToIt)
{
    for (int i = 1; i < 40; i++) {
        // Most of these ends and steps have no exact binary form. A last point that rounding
        // pushed just past the end would count as outside and read 0 instead of 1.
        distribution block(-0.3 * i - 0.1, 0.17 * i, 64);
        block.AddConstant(1);
        distribution same(block);
        for (const int method : {LinearMethod, FourPointMethod, SplineMethod}) {
            same.ResampleOntoGrid(block, method, false);
            EXPECT_EQ(same.GetLastValue(), 1) << "range " << i << ", method " << method;
        }
    }
}

TEST(Distribution, BeyondTheEdgesAStraightLineGoesOn)
{
    distribution d(0, 10, 10);
    d.SetValuesToAxis();
    EXPECT_DOUBLE_EQ(d.ValueExtrapolated(12), 12);
    EXPECT_DOUBLE_EQ(d.ValueExtrapolated(-2), -2);
    EXPECT_EQ(d.ValueExtrapolated(-2, LinearMethod, false, true), 0);
    EXPECT_NEAR(d.ValueByMode(true, 20, LinearMethod, false, false), 10, 1e-3);
}

TEST(Distribution, SmoothingKeepsAPeakAndDropsTheNoise)
{
    distribution noisy(0, 1, 128);
    noisy.FillGauss(-5, 5, 0, 1);
    // Even points drop by 10 percent and odd ones rise by 10, so the top at index 64 starts at 0.9
    // beside neighbours near 1.1. Smoothing has to find the 1 between them.
    for (int i = 0; i <= 128; i++) noisy.MultiplyAt(i, i % 2 ? 1.1 : 0.9);
    for (const bool log : {false, true}) {
        distribution d(noisy);
        d.Smooth(log, true);
        EXPECT_NEAR(d.GetValueAt(64), 1, 0.03);
        EXPECT_NEAR(d.GetSigma(), 1, 0.03);
    }
    for (const int way : {1, -1}) {    // also on a mirrored axis
        distribution d(noisy);
        d.ScaleAxis(way, false);
        d.SmoothGauss(0, 128, 3);
        EXPECT_NEAR(d.GetValueAt(64), 1, 0.05);
        EXPECT_NEAR(d.GetValueAt(65), d.GetValueAt(64), 0.01);
    }
    distribution islands = Make(0, 12, {0, 1, 2, 1, 0, 3, 6, 9, 9, 6, 3, 1, 0});
    islands.Smooth(false, true);
    EXPECT_EQ(islands.GetValueAt(2), 0) << "only the run with the maximum stays";
    EXPECT_NEAR(islands.GetValueAt(8), 9, 0.5);
}

TEST(Distribution, Integrals)
{
    distribution d(0, 1, 100);
    d.FillGauss(-5, 5, 0, 1);
    const double whole = std::sqrt(2 * std::numbers::pi);
    EXPECT_NEAR(d.IntegralBetween(-1, 1) / whole, std::erf(std::numbers::sqrt2 / 2), 1e-4);
    EXPECT_NEAR(d.IntegralBetween(0.01, 0.02), 0.01, 1e-5) << "within one interval";
    EXPECT_NEAR(d.IntegralFraction(0, 9), 0.5, 1e-4);
    EXPECT_NEAR(d.IntegralFraction(-1, 1, false, true), std::erf(std::numbers::sqrt2 / 2), 1e-3);
    EXPECT_EQ(d.IntegralBetween(6, 7), 0);
    EXPECT_EQ(d.IntegralBetweenResampled(d.GetHighEdge(), 9), 0) << "a slit that only touches the edge";
    d.ScaleAxis(-1, false);
    EXPECT_NEAR(d.IntegralBetween(-1, 1) / whole, std::erf(std::numbers::sqrt2 / 2), 1e-4) << "mirrored";

    // an odd number of intervals loses nothing
    for (const int n : {1, 3, 5, 63}) {
        // Simpson's rule takes intervals in pairs, so an odd count leaves one over that still has
        // to be added. The rule shows in the last check: (0 + 4 * 1 + 0) / 3, where trapezoids
        // would give 1.
        distribution flat(0, 6, n);
        flat.AddConstant(2);
        EXPECT_NEAR(flat.Integral(), 12, 1e-12) << n;
    }
    EXPECT_DOUBLE_EQ(Make(0, 2, {0, 1, 0}).Integral(), 4 / 3.0);
}

TEST(Distribution, WhereALevelIsReached)
{
    distribution d(0, 1, 64);
    d.FillGauss(-4, 4, 10, 1);
    EXPECT_NEAR(d.FindXAtValue(0.5, 0), 10 - 1.17741, 2e-3);
    EXPECT_NEAR(d.FindXAtValue(0.5, 1), 10 + 1.17741, 2e-3);
    EXPECT_EQ(d.FindXAtValue(2, 0), NoValue);
}

TEST(Distribution, HalfMaximumPointsOfTwoHumpsAreMeanAndWidth)
{
    distribution humps = Make(0, 8, {0, 4, 1, 0, 0, 0, 1, 4, 0});
    double left, mean, right;
    // Half of 4 is crossed at 0.5 on the way up and at 1 + 2/3 on the way down, a width of 1.17.
    humps.GetHalfMaxPoints(left, mean, right, false);
    EXPECT_NEAR(right - left, 1.17, 0.01) << "of the first hump";
    humps.GetHalfMaxPoints(left, mean, right, true);
    EXPECT_DOUBLE_EQ(mean, 4);
    // With true the points are the mean and one rms width to each side. The values sum to 10, and
    // 2 * (4 * 9 + 1 * 4) / 10 = 8 is the variance.
    EXPECT_DOUBLE_EQ(right - mean, std::sqrt(2 * (4 * 9 + 4) / 10.0));
    EXPECT_DOUBLE_EQ(mean - left, right - mean);
}

TEST(Distribution, RefinedPeakLiesBetweenThePoints)
{
    distribution d(0, 40, 64);
    // The step is 0.625, so the nearest point is 17.5, off by 0.2. Only a place between the points
    // can meet the 0.1.
    for (int i = 0; i <= 64; i++) d.SetBin(i, std::exp(-0.5 * std::pow((d.GetBinX(i) - 17.3) / 4, 2)));
    EXPECT_NEAR(d.GetRefinedMaxPosition(2), 17.3, 0.1);
    d.MultiplyValues(-1);
    EXPECT_NEAR(d.GetRefinedMinPosition(2), 17.3, 0.1);
}

TEST(Distribution, PopulatedPart)
{
    distribution d = Make(0, 8, {0, 0, 1, 3, 2, 0, 0, 0, 0});
    double lo, hi;
    EXPECT_DOUBLE_EQ(d.GetNonZeroRange(lo, hi), 2);
    d.GetSupport(lo, hi);
    EXPECT_EQ(lo, 1);
    EXPECT_EQ(hi, 5);
    distribution trimmed(d);
    // Works in place and keeps the number of points, while CropToNonZero below drops the points
    // outside.
    trimmed.GetSupportCopy(LinearMethod, false);
    EXPECT_EQ(trimmed.GetLastIndex(), 8);
    EXPECT_NEAR(trimmed.GetMean(), d.GetMean(), 1e-9);
    d.CropToNonZero();
    EXPECT_THAT(Values(d), ElementsAre(1, 3, 2));
    EXPECT_EQ(d.GetXmin(), 2);
    EXPECT_EQ(d.GetMax(), 4);

    distribution empty(2, 3, 8);
    empty.GetSupportCopy(LinearMethod, false);
    EXPECT_EQ(empty.GetXmin(), 2) << "an empty one keeps its place, or a sum with it would span 1e50";

    double fraction, mean, sigma, top, place;
    distribution half(0, 1, 128);
    half.FillGauss(-5, 5, 0, 1);
    half.GetPositivePartStats(fraction, mean, sigma, top, place);
    EXPECT_NEAR(fraction, 0.5, 1e-3);
    EXPECT_NEAR(mean, std::sqrt(2 / std::numbers::pi), 0.02);
}

TEST(Distribution, Normalizations)
{
    distribution d = Make(0, 2, {1e-13, 4, 2});
    // The result is the old maximum. What the division leaves of 1e-13 becomes an exact 0.
    EXPECT_EQ(d.NormalizeToMax(), 4);
    EXPECT_THAT(Values(d), ElementsAre(0, 1, 0.5));
    d.NormalizeSum(30);
    EXPECT_DOUBLE_EQ(d.SumValues(), 30);
    d.NormalizeIntegral(7);
    EXPECT_DOUBLE_EQ(d.Integral(), 7);
    EXPECT_EQ(d.NormalizeIntegral(0), 0);
    EXPECT_EQ(d.GetMaxValue(), 0);
}

TEST(Distribution, OtherGridsAndBack)
{
    distribution d(0, 1, 64);
    d.FillGauss(-12, 12, 40, 3);
    distribution there(d);
    // The target gives its name as well as its axis. It covers the curve's 28 to 52 with a finer
    // step, 0.156 against 0.375, so little is lost on the way back.
    there.ResampleOntoGrid(distribution(20, 60, 256, "MeV"), SplineMethod, false);
    EXPECT_EQ(there.GetName(), "MeV");
    there.ResampleOntoGrid(d, SplineMethod, false);
    EXPECT_THAT(Values(there), Pointwise(DoubleNear(4e-4), Values(d)));

    distribution same(d);
    same.RestrictRange(0, 100);
    EXPECT_EQ(same.GetXmin(), d.GetXmin()) << "a wider range changes nothing";
    same.RestrictRange(50, 40);
    EXPECT_EQ(same.GetXmin(), 40);
    EXPECT_NEAR(same.Integral(), d.Integral() / 2, 0.01);
    d.CutToWindow(2, 40, LinearMethod);
    EXPECT_NEAR(d.Integral(), 2, 0.08);
}

TEST(Distribution, Combinations)
{
    distribution a(0, 1, 128), b(0, 1, 128), c(0, 1, 128), sum(0, 1, 512);
    a.FillGauss(-8, 8, 0, 2);
    b.FillGauss(-4, 4, 30, 1);
    const distribution* const list[] = {&a, &b, &c};
    const double weights[] = {6, 2, 0};
    // Each curve enters with its weight and not its own area: a alone has about 5, yet the total
    // is 6 + 2 = 8. The mean is 2 * 30 / 8 = 7.5. Fill limits are relative to the centre, so b
    // ends at 34.
    sum.SumOf(3, list, LinearMethod, false, weights, 2);
    EXPECT_EQ(sum.GetXmin(), -8);
    EXPECT_EQ(sum.GetMax(), 34);
    EXPECT_NEAR(sum.Integral(), 8, 0.02);
    EXPECT_NEAR(sum.GetMean(), 7.5, 0.05);

    // a peak too narrow for the common grid keeps its weight
    b.FillGauss(-0.003, 0.003, 30.02, 0.001);
    // The common step is about 38 / 512 = 0.07, while b is only 0.006 wide and could fall between
    // two points.
    sum.SumOf(2, list, LinearMethod, false, weights, 0);
    EXPECT_NEAR(sum.SumValues(), 8, 1e-9);
    EXPECT_NEAR(sum.GetMean(), 7.5, 0.05);

    b.FillGauss(-8, 8, 4, 2);
    distribution lower(0, 1, 128), upper(0, 1, 128);
    lower.PointwiseMin(a, b, LinearMethod, false);
    upper.PointwiseMax(a, b, LinearMethod, false);
    // At each place the smaller and the larger value are those of a and b in some order, so the
    // areas add up alike.
    EXPECT_NEAR(lower.Integral() + upper.Integral(), a.Integral() + b.Integral(), 0.02);
    EXPECT_NEAR(lower.GetMaxValue(), std::exp(-0.5), 0.01) << "they meet half way";
    upper.PointwiseMax(a, distribution(3, 4, 8), LinearMethod, false);
    EXPECT_NEAR(upper.Integral(), a.Integral(), 0.02) << "nothing comes from an empty one";
    EXPECT_NEAR(a.OverlapFraction(b, false), lower.Integral() / a.Integral(), 0.01);
}

TEST(Distribution, FoldingWithOneWidthIsAConvolution)
{
    distribution d(0, 1, 64);
    d.FillGauss(-12, 12, 50, 3);
    const double sum = d.SumValues();
    // One width per point, hence 65. They act as sigmas: sqrt(3 * 3 + 4 * 4) = 5. Cut off at the
    // old range of 38 to 62, sigma would be near 4.7, so the tails need more room.
    std::vector<double> widths(65, 4.0);
    d.FoldVariableGauss(widths.data(), nullptr, false);
    EXPECT_NEAR(d.GetSigma(), 5, 0.05);
    EXPECT_NEAR(d.GetMean(), 50, 0.01);
    EXPECT_NEAR(d.SumValues(), sum, 1e-6 * sum);
}

TEST(Distribution, TraceOfOneCalculation)
{
    const std::string folder = testing::TempDir() + "kova-distribution-" + std::to_string(getpid()) + "/";
    std::filesystem::create_directories(folder);
    Paths().userDir = folder;
    const std::string file = folder + "distrib.txt";
    distribution d = Make(0, 2, {1, 2, 3});
    d.DebugDump("off");
    EXPECT_FALSE(std::ifstream(file).good());

    Options().dumpDistributions = 1;
    d.GetMaxValue();
    d.DebugDump("T");
    EXPECT_TRUE(distribution::DebugDumpIsOpen());
    // Turning the option off closes nothing by itself; the next DebugDump does, without writing
    // its own line. The file is read only after that, so no text is still in a buffer.
    Options().dumpDistributions = 0;
    d.DebugDump("off again");
    EXPECT_FALSE(distribution::DebugDumpIsOpen());
    std::stringstream text;
    text << std::ifstream(file).rdbuf();
    EXPECT_EQ(text.str(),
              "T\t0.000000\t2.000000\t1.000000\t3.000000\tunit\tdim\t1.000000\t2.000000\t3.000000\n");
    std::filesystem::remove_all(folder);
}

// The result means nothing, but it is written into the distribution and nowhere else.
TEST(Distribution, ConvolutionOfEndlessRanges)
{
    distribution a(0, 1, 64), b(0, 1, 64), sum(0, 1, 64);
    a.FillRectangle(1.5e308, 0);
    b.FillRectangle(1.5e308, 0);
    distribution* const list[] = {&a, &b};
    // Each width fits a double, whose limit is about 1.8e308, but the two together, 3e308, do not.
    sum.ConvolveList(2, list, LinearMethod, false, 0);
    EXPECT_EQ(sum.GetLastIndex(), 64);
}
