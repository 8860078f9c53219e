/*
 * Checks the angular distribution of scattering in a target, a Gaussian core with a tail towards
 * large angles. The first test goes through the status GetMethod gives for unusable input, and the
 * second compares integrals, the slope of the tail and random samples with the tabulated
 * distribution.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "beamontarget.h"
#include "reactions/ruthdistr.h"

using RuthDistrTest = BeamOnTarget;

TEST_F(RuthDistrTest, Status)
{
    const Celement argon(18, 22);
    const auto status = [&](double energy, double thickness) {
        return RuthDistr(argon, energy, target, thickness, 90, 2).GetMethod();
    };
    EXPECT_EQ(status(5, 0.5), RuthDistr::Usable);
    EXPECT_EQ(status(0, 0.5), RuthDistr::WrongEnergy);
    EXPECT_EQ(status(5, 0), RuthDistr::ZeroThickness);
    EXPECT_EQ(status(5, 1000), RuthDistr::TooThick);
    Options().angularStragglingMethod = 3;
    EXPECT_EQ(status(5, 0.5), RuthDistr::NoStraggling);
}

TEST_F(RuthDistrTest, GaussianWithTail)
{
    SetTarget(79, 197, 0.5);
    const Celement oxygen(8, 8);
    const RuthDistr angles(oxygen, 4, target, 0.5, 90, 2);
    ASSERT_EQ(angles.GetMethod(), RuthDistr::Usable);
    EXPECT_NEAR(angles.stragglingIntegral, 1, 0.01);
    EXPECT_GT(angles.tailIntegral, 0);
    EXPECT_LT(angles.tailIntegral, 0.5);

    // Between two angles of the tail the probability falls nearly with the third power.
    const distribution2& gold = angles.elements.at(0).scattering;
    // From 8 to 16 the angle doubles, and a fall with the third power gives 2^3 = 8.
    EXPECT_NEAR(gold.Interpolate(8) / gold.Interpolate(16), 8, 0.5);

    // Samples follow the table.
    const int samples = 100000;
    int beyond = 0;
    int first = 0;
    while (angles.total.GetXAt(first) < 2 * angles.rmsAngle) ++first;
    // The limit is a point of the table, so the samples counted beyond it and the intervals summed
    // from first on cover the same range.
    const double limit = angles.total.GetXAt(first);
    for (int i = 0; i < samples; ++i) {
        double energy;
        const double angle = angles.SampleScatteringAngle(energy);
        ASSERT_TRUE(angle >= 0 && angle <= 90 && energy > 0 && energy <= 4);
        beyond += angle > limit;
    }
    double expected = 0;
    for (int i = first; i < angles.total.GetLastIndex(); ++i) expected += angles.total.IntervalIntegral(i);
    expected /= angles.total.Integral();
    // The tolerance is five standard deviations of the counted share, so chance alone hardly ever
    // fails the test.
    EXPECT_NEAR(static_cast<double>(beyond) / samples, expected, 5 * std::sqrt(expected / samples));
}
