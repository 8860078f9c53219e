/*
 * Checks that a momentum spectrum carried over to energy, magnetic or electric rigidity, relative
 * velocity or percent keeps its area and has its mean or width where the kinematic formulas put
 * it. The converters read one distribution and fill another, to which they give a new axis.
 * Further tests cover a spectrum that reaches below zero momentum and the scaling of an energy by
 * a velocity factor.
 */
#include "nucdata/momentumconversion.h"

#include <gtest/gtest.h>

#include "nucdata/element.h"
#include "nucdata/kinematics.h"
#include "numerics/distribution/distribution.h"

// A spectrum on another axis keeps its area, and its mean is where the mean moves to.
TEST(MomentumConversion, AreaAndMean)
{
    const Celement sulfur(16, 26);
    const double p = MomentumFromEnergy(sulfur, 140), width = 200;
    distribution momentum(p - 5 * width, p + 5 * width, 200);
    momentum.FillGauss(-5 * width, 5 * width, p, width);
    const double area = momentum.Integral();

    // The limits 0 and 1 do not last: a mean energy of 140 is possible only on a new axis.
    distribution energy(0, 1, 200), back(0, 1, 200), brho(0, 1, 200), erho(0, 1, 200), velocity(0, 1, 200), percent(0, 1, 200);
    ConvertMomentumToEnergyDistribution(sulfur, momentum, energy);
    EXPECT_NEAR(energy.Integral() / area, 1, 1e-4);
    EXPECT_NEAR(energy.GetMean(), 140, 0.01);

    ConvertEnergyToMomentumDistribution(sulfur, energy, back);
    EXPECT_NEAR(back.GetMean(), p, 0.01 * width);
    EXPECT_NEAR(back.GetSigma(), momentum.GetSigma(), 0.01 * width);

    ConvertMomentumToBrhoDistribution(16, momentum, brho);
    EXPECT_NEAR(brho.Integral() / area, 1, 1e-4);
    EXPECT_NEAR(brho.GetMean(), BrhoFromMomentum(p, 16), 1e-4);

    ConvertMomentumToErhoDistribution(sulfur, 16, momentum, erho);
    EXPECT_NEAR(erho.Integral() / area, 1, 1e-4);
    EXPECT_NEAR(erho.GetMean(), 1e-6 * ErhoFromMomentum(p, sulfur.GetIonMass(16), 16), 0.1);

    ConvertMomentumToRelativeVelocityDistribution(sulfur, momentum, velocity, BetaFromEnergy(140));
    EXPECT_NEAR(velocity.Integral() / area, 1, 1e-4);
    EXPECT_NEAR(velocity.GetMean(), 1, 1e-4);

    // The axis becomes the deviation from p in percent of p, so the width turns into 100 sigma /
    // p.
    RebinDistributionScaled(momentum, percent, p);
    EXPECT_NEAR(percent.Integral() / area, 1, 1e-4);
    EXPECT_NEAR(percent.GetSigma(), 100 * momentum.GetSigma() / p, 1e-3);
}

TEST(MomentumConversion, SpectrumDownToRest)
{
    const Celement alpha(2, 2);
    distribution momentum(-50, 400, 100), energy(0, 1, 100);
    for (int i = 0; i <= 100; ++i) momentum.SetValueAt(i, 1);
    ConvertMomentumToEnergyDistribution(alpha, momentum, energy);
    EXPECT_EQ(energy.GetXmin(), 0) << "nothing is slower than at rest";
    // Equal numbers per momentum step give a density per energy step that goes as 1 / v, so it
    // must fall from rest onwards.
    for (int i = 1; i <= 100; ++i) EXPECT_LE(energy.GetValueAt(i), energy.GetValueAt(i - 1)) << i;
}

TEST(MomentumConversion, EnergyScaledByVelocity)
{
    EXPECT_EQ(ScaleEnergyByVelocity(140, 1), 140);
    EXPECT_NEAR(ScaleEnergyByVelocity(1, 2), 4, 0.02) << "slow ions: with the square";
    // The factor applies to the velocity exactly, also where the energy no longer goes with its
    // square.
    EXPECT_NEAR(BetaFromEnergy(ScaleEnergyByVelocity(300, 0.9)), 0.9 * BetaFromEnergy(300), 1e-12);
}
