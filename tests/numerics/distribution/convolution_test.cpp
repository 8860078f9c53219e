/*
 * Checks the convolution of several distributions against what theory gives for a sum: mean,
 * variance and the area in the tails. Components are filled with known shapes, passed as a list of
 * pointers, and the result is judged by its moments rather than point by point. Further tests take
 * the steps apart: the spectra forwards and backwards, the tails added to lone points, and the
 * copy of the populated part. The range of the result is chosen by the convolution, so the limits
 * given at construction of a sum have no influence.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <vector>

#include "numerics/distribution/distribution.h"

// The distribution of a sum: means add, variances add, whatever the shapes and the number of points. 1000 points are no
// power of two and take the direct way.
TEST(Convolution, MeansAndVariancesAdd)
{
    for (const int n : {32, 64, 128, 256, 1000, 63}) {
        distribution gauss(0, 1, n), wide(0, 1, n), box(0, 1, n), split(0, 1, n);
        // Limits are counted from the mean, so this one runs from 3985 to 4015, five sigmas to
        // each side. Means as far apart as 4000 and -35 show that positions do not get lost in the
        // common grid.
        gauss.FillGauss(-15, 15, 4000, 3);
        wide.FillGauss(-20, 20, -35, 4);
        box.FillRectangle(20, 7);
        // Sigma is 3 on the left and 4 on the right, so the mean lies not at the peak but at
        // sqrt(2/pi) x (4 - 3) = 0.8.
        split.FillAsymGauss(-15, 20, 0, 3, 4);
        for (distribution* d : {&gauss, &wide, &box, &split}) d->ResetStatistics();
        struct Case { const char* what; std::vector<distribution*> list; };
        const Case cases[] = {{"two", {&gauss, &wide}},
                              {"two and nothing", {&gauss, nullptr, &split}},
                              {"three", {&gauss, &box, &wide}},
                              {"four", {&gauss, &wide, &box, &split}}};
        for (const Case& c : cases) {
            SCOPED_TRACE(std::string(c.what) + " with " + std::to_string(n) + " points");
            // For the first list this gives a mean of 4000 - 35 = 3965 and a variance of 9 + 16 =
            // 25.
            double mean = 0, variance = 0;
            for (distribution* d : c.list) {
                if (!d) continue;
                mean += d->GetMean();
                variance += std::pow(d->GetSigma(), 2);
            }
            // The length includes the null pointer in the second list, which the convolution has
            // to pass over.
            const int count = static_cast<int>(c.list.size());
            distribution sum(0, 1, n);
            for (const int mode : {0, 1, 2}) {
                sum.ConvolveList(count, c.list.data(), SplineMethod, false, mode);
                EXPECT_NEAR(sum.GetMean(), mean, 0.02);
                // All components have the height 1, and the sum is brought back to it instead of
                // keeping the product of the areas.
                EXPECT_NEAR(sum.GetMaxValue(), 1, 0.02);
                if (mode == 2) continue;    // its tails widen a box
                EXPECT_NEAR(sum.GetSigma(), std::sqrt(variance), 0.02 * std::sqrt(variance));
            }
            // The function for pairs takes exactly two pointers, so only the first list is fit for
            // it.
            if (count != 2) continue;
            sum.ConvolvePair(c.list.data(), LinearMethod, true, 0);
            EXPECT_NEAR(sum.GetMean(), mean, 0.02);
            EXPECT_NEAR(sum.GetSigma(), std::sqrt(variance), 0.02 * std::sqrt(variance));
        }
        EXPECT_EQ(gauss.GetXmin(), 3985) << "components keep their place";
    }
}

// A narrow loss with a long tail, far from the middle of its range. Its peak may fall between two points of the sum.
TEST(Convolution, NarrowComponentsKeepTheirMean)
{
    for (const int n : {32, 64, 128, 63})
        for (const double width : {0.002, 0.01, 0.05, 0.1, 0.2, 0.4, 0.8, 1.5})
            for (const int method : {LinearMethod, SplineMethod}) {
                SCOPED_TRACE("width " + std::to_string(width) + " with " + std::to_string(n) + " points");
                distribution wide(0, 1, n), loss(0, 1, n), sum(0, 1, n);
                wide.FillGauss(-15, 15, 100, 3);
                // The long side has a sigma of 6 widths and the short one of a single width, and
                // the range reaches 44 widths to the left. The peak therefore sits near one end.
                loss.FillAsymGauss(-44 * width, 4 * width, 0, 6 * width, width);
                loss.ResetStatistics();
                distribution* const list[] = {&wide, &loss};
                sum.ConvolveList(2, list, method, false, 0);
                // two half Gaussians: J. F. Kenney, E. S. Keeping, Mathematics of Statistics (1951)
                const double variance = (1 - 2 / std::numbers::pi) * 25 * width * width + 6 * width * width;
                const double sigma = std::sqrt(9 + variance);
                // For a width of 0.4 the mean is 100 - 1.60 = 98.40, and the variance 1.45 + 0.96
                // = 2.41 added to 9 gives a sigma of 3.38. Tolerances are parts of that sigma.
                EXPECT_NEAR(sum.GetMean(), 100 - 5 * width * std::sqrt(2 / std::numbers::pi), 0.03 * sigma);
                EXPECT_NEAR(sum.GetSigma(), sigma, 0.04 * sigma);
            }
}

// What lies in the tails must not depend on where the edges of a box fall between the points of the common grid.
TEST(Convolution, TailsOfABoxWithGaussians)
{
    const auto areaBeyond = [](double z) {    // integral of the upper tail of a Gaussian from z on
        return std::exp(-z * z / 2) / std::sqrt(2 * std::numbers::pi) - z * std::erfc(z / std::sqrt(2)) / 2;
    };
    const double sigma = 5;    // 3 and 4 together
    for (const int n : {32, 64}) {
        for (double width = 4; width < 28; width += 1.1) {
            SCOPED_TRACE("box of " + std::to_string(width) + ", " + std::to_string(n) + " points");
            distribution first(0, 1, n), second(0, 1, n), box(0, 1, n), sum(0, 1, n);
            first.FillGauss(-15, 15, 0, 3);
            second.FillGauss(-20, 20, 0, 4);
            box.FillRectangle(width, 0);
            distribution* const list[] = {&first, &second, &box};
            sum.ConvolveList(3, list, SplineMethod, false, 0);
            for (const double far : {1.5, 2.5, 3.0}) {    // widths beyond the edge of the box: 5 % to 0.01 %
                const double limit = width / 2 + far * sigma;
                // Averages the Gaussian tail over all positions within the box. For a width of 10
                // and 1.5 sigmas the limit is 12.5, and the area is 5/10 x (0.02931 - 0.00006) =
                // 0.0146. The second term takes away what the far edge would add.
                const double exact = sigma / width * (areaBeyond(far) - areaBeyond(far + width / sigma));
                // The tolerance is relative, since the areas range over several powers of ten. The
                // upper limit 100 lies beyond all widths tried here.
                EXPECT_NEAR(sum.IntegralFraction(limit, 100), exact, (n == 32 ? 0.25 : 0.05) * exact) << far;
            }
        }
    }
}

TEST(Convolution, TinyComponentsCountAsMuchAsLargeOnes)
{
    distribution a(0, 1, 64), b(0, 1, 64), sum(0, 1, 64);
    a.FillGauss(-15, 15, 0, 3);
    b.FillGauss(-20, 20, 0, 4);
    b.MultiplyValues(1e-25);    // a rate in barns, say
    distribution* const list[] = {&a, &b};
    sum.ConvolveList(2, list, SplineMethod, false, 0);
    // Sigma is sqrt(9 + 16) = 5. If the tiny component were dropped for its height, it would stay
    // at 3.
    EXPECT_NEAR(sum.GetSigma(), 5, 0.02);
}

TEST(Convolution, NarrowComponentsOnlyShift)
{
    distribution wide(0, 1, 64), narrow(0, 1, 64), sum(0, 1, 64);
    wide.FillGauss(-15, 15, 10, 3);
    wide.MultiplyValues(5);
    // Its sigma is 30000 times smaller than that of the other and below what the grid can show. It
    // therefore adds its mean, 10 + 2 = 12, and nothing to the width.
    narrow.FillGauss(-1e-3, 1e-3, 2, 1e-4);
    distribution* const list[] = {&wide, &narrow};
    sum.ConvolveList(2, list, SplineMethod, false, 0);
    EXPECT_NEAR(sum.GetMean(), 12, 1e-9);
    EXPECT_NEAR(sum.GetSigma(), 3, 1e-3);
    EXPECT_NEAR(sum.GetMaxValue(), 5, 1e-9) << "a lone component keeps its height";
}

TEST(Convolution, SinglePointsGetTails)
{
    distribution spike(0, 1, 64), gauss(0, 1, 64), sum(0, 1, 64);
    // Point 32 of 64 lies at 0.5. A lone point has no width, so the sum is the Gaussian moved
    // there.
    spike.SetBin(32, 1);
    gauss.FillGauss(-1, 1, 0, 0.2);
    distribution* const list[] = {&spike, &gauss};
    sum.ConvolveList(2, list, SplineMethod, false, 0);
    EXPECT_NEAR(sum.GetMean(), 0.5, 1e-3);
    EXPECT_NEAR(sum.GetSigma(), 0.2, 0.01);

    distribution d(0, 6, 6);
    d.SetBin(2, 9);
    // Each step away from the filled point divides by 3, on both sides to the end of the grid: 9,
    // 3, 1 to the left and down to 1/9 on the right.
    d.AddGeometricTails();
    EXPECT_THAT(std::vector<double>(d.GetValues(), d.GetValues() + 7),
                testing::Pointwise(testing::DoubleNear(1e-12), {1.0, 3.0, 9.0, 3.0, 1.0, 1 / 3.0, 1 / 9.0}));
}

TEST(Convolution, SpectraByTheirDefinition)
{
    constexpr int n = 32;
    distribution d(0, 1, n);
    // Gives an irregular but repeatable sequence, so an error in order or sign cannot hide behind
    // symmetry.
    for (int i = 0; i <= n; i++) d.SetBin(i, std::fmod(i * 0.37, 1.0));
    std::vector<Complex> spectrum(n);
    d.ForwardSpectrum(spectrum.data());
    for (int j = 0; j < n; j++) {
        Complex sum = 0;
        // The plain sum uses n of the n + 1 points, with a minus sign in the exponent. It is
        // divided by n below because the spectrum is already normalized.
        for (int i = 0; i < n; i++) sum += d.GetValueAt(i) * std::polar(1.0, -2 * std::numbers::pi * i * j / n);
        EXPECT_NEAR(std::abs(spectrum[j] - sum / double(n)), 0, 1e-14) << j;
    }
    distribution back(0, 1, n);
    back.InverseSpectrum(spectrum.data(), 1);
    // After both ways the values come back divided by n, so they are multiplied by it before the
    // comparison.
    for (int i = 0; i < n; i++) EXPECT_NEAR(back.GetValueAt(i) * n, d.GetValueAt(i), 1e-8) << i;
}

TEST(Convolution, CopyOfThePopulatedPart)
{
    distribution source(0, 64, 64), copy(0, 1, 32);
    for (int i = 20; i <= 40; i++) source.SetBin(i, 3);
    // The result is the integral that was carried over. The copy has a grid of its own, 32 steps
    // over the filled part from 20 to 40 only.
    EXPECT_NEAR(copy.CopyNonZeroPart(source, true, LinearMethod, false), source.Integral(), 1e-9);
    EXPECT_EQ(copy.GetXmin(), 20);
    EXPECT_EQ(copy.GetMax(), 40);
    EXPECT_NEAR(copy.Integral(), source.Integral(), 1e-9);
    source.Clear();
    EXPECT_EQ(copy.CopyNonZeroPart(source, true, LinearMethod, false), 0);
    // With an empty source the earlier content of the copy has to go as well.
    EXPECT_EQ(copy.GetMaxValue(), 0);
}
