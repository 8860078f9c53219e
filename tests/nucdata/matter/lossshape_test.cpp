#include "nucdata/matter/lossshape.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "matteroptions.h"
#include "numerics/distribution/distribution.h"
#include "numerics/random.h"

using LossShapeTest = MatterTest;

TEST_F(LossShapeTest, Fill)
{
    distribution shape(0, 1, 2400);
    EXPECT_EQ(FillLossShape(shape, 0.5), 1);
    EXPECT_DOUBLE_EQ(shape.GetXmin(), -22);
    EXPECT_DOUBLE_EQ(shape.GetMax(), 2);
    double area = 0, mean = 0;
    for (int i = 0; i <= 2400; ++i) {
        area += 0.01 * shape.GetValueAt(i);
        mean += 0.01 * shape.GetValueAt(i) * shape.GetBinX(i);
    }
    EXPECT_NEAR(area, 1, 1e-4);
    // J.E. Moyal, Philos. Mag. 46 (1955) 263: the mean lies Euler's constant + ln 2 from the peak, in units of the
    // width.
    EXPECT_NEAR(mean, -(0.577216 + std::log(2)) * 0.5 / 1.5, 1e-4);
    EXPECT_NEAR(shape.GetMaxPosition(), 0, 0.011);

    EXPECT_EQ(FillLossShape(shape, 0), 0);
    EXPECT_DOUBLE_EQ(shape.GetXmin(), -44e-10);
}

// The mean energy behind a layer is known from the ranges: fluctuations must not shift it.
TEST_F(LossShapeTest, SamplesKeepTheMean)
{
    SeedRandom(5);
    constexpr int count = 40000;
    std::vector<double> samples(count);
    double sum = 0, scaled = 0;
    for (double& one : samples) {
        sum += one = SampleMoyalLoss(100, 3);
        scaled += ScaleMoyalSample(100, 3);
    }
    EXPECT_NEAR(sum / count, 100, 0.08);
    EXPECT_NEAR(scaled / count, 100 - 2 * 1.27036, 0.08);
    // The tail is on the side of large losses.
    std::nth_element(samples.begin(), samples.begin() + count / 2, samples.end());
    EXPECT_GT(samples[count / 2], 100.3);
    EXPECT_EQ(SampleMoyalLoss(100, 0), 100);
}

TEST_F(LossShapeTest, SampleInInterval)
{
    SeedRandom(6);
    int middle = 0;
    for (int i = 0; i < 10000; ++i) {
        const double x = SampleInInterval(5, 1), y = SampleInInterval(3, 3);
        ASSERT_TRUE(x >= 1 && x <= 5 && y >= 3 && y <= 3.1) << x << " " << y;
        middle += x > 2 && x < 4;
    }
    // The profile 1 - 0.911 t + 1.354 t^2 - 1.309 t^3, t = x^2, has 0.601 of its area between -0.5 and 0.5.
    EXPECT_NEAR(middle / 10000., 0.601, 0.02);
}
