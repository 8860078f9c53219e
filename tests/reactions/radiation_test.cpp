#include <gtest/gtest.h>

#include <cmath>
#include <numeric>

#include "beamontarget.h"
#include "numerics/ode/integrators.h"
#include "reactions/radiation.h"

using RadiationTest = BeamOnTarget;

// 24Ne (3.38 min) decays to 24Na (14.96 h) and that to stable 24Mg.
TEST_F(RadiationTest, Chain)
{
    const int ne = NuclideCode(10, 14), na = NuclideCode(11, 13), mg = NuclideCode(12, 12);
    Radiation network({ne, NuclideCode(50, 1), na, mg, 0, NuclideCode(6, 6)});
    ASSERT_EQ(network.GetCount(), 3) << "a nucleus that does not exist is left out, and the list ends at 0";
    EXPECT_EQ(network.FindNuclideIndex(mg), 2);
    EXPECT_EQ(network.IndexOfNuclide(6, 6), Radiation::Absent);
    EXPECT_NEAR(std::log(2) / network.GetNuclide(0).decayConstant, 3.38 * 60, 1);
    EXPECT_NEAR(std::log(2) / network.GetNuclide(1).decayConstant / 3600, 14.96, 0.05);
    EXPECT_EQ(network.GetNuclide(2).decayConstant, 0);

    network.irradiationEnd = 10;
    network.GetNuclide(0).implantationRate = 1e6;
    network.values = {1e8, 2e9, 0};
    double change[3];
    network.Derivative(5, network.values.data(), change);
    EXPECT_NEAR(change[0] + change[1] + change[2], 1e6, 1e-3) << "decays neither make nor lose nuclei";
    EXPECT_NEAR(change[2], network.GetNuclide(1).decayConstant * 2e9, 1e-3);
    network.Derivative(15, network.values.data(), change);
    EXPECT_NEAR(change[0] + change[1] + change[2], 0, 1e-3) << "after the irradiation";
    EXPECT_NEAR(network.WeightedSum(),
                network.GetNuclide(0).decayConstant * 1e8 + network.GetNuclide(1).decayConstant * 2e9, 1e-3);
}

// 10 minutes of beam and 20 hours of waiting: number of 24Na by the exact solution for a constant rate.
TEST_F(RadiationTest, IrradiationAndDecay)
{
    Radiation network({NuclideCode(10, 14), NuclideCode(11, 13), NuclideCode(12, 12)});
    const double rate = 1e6, beamOn = 600, end = 72000;
    const double ne = network.GetNuclide(0).decayConstant, na = network.GetNuclide(1).decayConstant;
    network.GetNuclide(0).implantationRate = rate;
    network.irradiationEnd = beamOn;
    const auto derivative = [&](double t, const double* atoms, double* change) {
        network.Derivative(t, atoms, change);
    };
    std::vector<double> slopes(3);
    double time = 0, accuracy = 1e-8;
    for (const double until : {beamOn, end}) {
        int flag = 1;
        flag = R8_RKF45(derivative, 3, network.values.data(), slopes.data(), time, until, accuracy, 1, flag);
        ASSERT_EQ(flag, 2);
    }
    const double neon = rate * (1 - std::exp(-ne * beamOn)) / ne;
    const double sodium = rate * (1 - std::exp(-na * beamOn)) / na + rate * (std::exp(-na * beamOn) - std::exp(-ne * beamOn)) / (na - ne);
    const double wait = end - beamOn;
    const double expected = sodium * std::exp(-na * wait) + neon * ne * (std::exp(-ne * wait) - std::exp(-na * wait)) / (na - ne);
    EXPECT_NEAR(network.values[1] / expected, 1, 1e-6);
    EXPECT_NEAR(network.SumValues() / (rate * beamOn), 1, 1e-6);
}

TEST_F(RadiationTest, UnboundNucleiPassTheirRateOn)
{
    Radiation network({NuclideCode(10, 14), NuclideCode(11, 13), NuclideCode(12, 12)});
    network.SetLimits(1e-20, 1e-3);    // 24Ne counts as unbound
    network.irradiationEnd = 10;
    network.GetNuclide(0).implantationRate = 1e6;
    double change[3];
    network.Derivative(0, network.values.data(), change);
    EXPECT_NEAR(change[1], 1e6, 1e-6);
    Options().Conservation = 0;
    network.Derivative(0, network.values.data(), change);
    EXPECT_EQ(change[1], 0);
}

TEST_F(RadiationTest, FullNetwork)
{
    Radiation network;
    EXPECT_GT(network.GetCount(), 2000);
    for (int i = 0; i < network.GetCount(); ++i) {
        const Radiation::Nuclide& nuclide = network.GetNuclide(i);
        ASSERT_EQ(network.FindNuclideIndex(nuclide.code), i);
        double branching = 0;
        for (int k = 0; k < nuclide.modeCount; ++k) branching += nuclide.daughters[k].branching;
        ASSERT_NEAR(branching, nuclide.modeCount > 0, 1e-6) << nuclide.code;
    }
    network.values[5] = 3;
    network.values[7] = 1e-5;
    network.ClearBelow(1e-3);
    std::vector<int> codes;
    EXPECT_EQ(network.CollectStatistics(&codes).count, 1);
    EXPECT_EQ(codes, std::vector<int>{network.GetNuclideCode(5)});
}

TEST_F(RadiationTest, LimitsInOrder)
{
    Options().T12min = 1e5;
    Options().T12max = 1;
    Radiation network({NuclideCode(12, 12)});
    EXPECT_EQ(Options().T12min, 1);
    EXPECT_NEAR(network.GetUnboundCeiling(), std::log(2), 1e-12);
    EXPECT_NEAR(network.GetStableThreshold(), std::log(2) * 1e-5, 1e-16);
}
