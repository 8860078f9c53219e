#include <gtest/gtest.h>

#include <cmath>

#include "beamontarget.h"
#include "nucdata/collision/barrierspread.h"
#include "nucdata/tables/mass.h"
#include "platform/novalue.h"
#include "reactions/reactionnew.h"

using Fusion = BeamOnTarget;

// Barriers by the potential of Bass, and the cross section 20 percent above them, where tunnelling no longer matters.
TEST_F(Fusion, BassBarriers)
{
    struct Case {
        Celement projectile, target;
        double barrier, radius, crossSection;
    };
    const Case cases[] = {
        {{6, 6}, {6, 6}, 6.11, 7.74, 302},         {{8, 8}, {82, 126}, 77.10, 11.42, 660},
        {{20, 20}, {20, 20}, 54.79, 9.70, 474},    {{18, 22}, {82, 126}, 161.86, 12.22, 751},
        {{20, 28}, {82, 126}, 176.38, 12.48, 782}, {{20, 28}, {92, 146}, 193.86, 12.74, 814},
        {{20, 28}, {96, 152}, 201.10, 12.81, 823},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.projectile.GetName() + " + " + c.target.GetName());
        const BassFusion fusion = BassFusionCrossSection(c.projectile, c.target, 1.2 * c.barrier, 1000,
                                                         BarrierTransmission::QuantumMechanical);
        EXPECT_NEAR(fusion.barrier_MeV, c.barrier, 0.006);
        EXPECT_NEAR(fusion.barrierRadius_fm, c.radius, 0.006);
        EXPECT_NEAR(fusion.classical_mb, c.crossSection, 1);
        EXPECT_NEAR(fusion.quantum_mb / c.crossSection, 1.04, 0.03) << "the mean barrier is 0.8 percent lower";
        EXPECT_EQ(fusion.crossSection_mb, fusion.quantum_mb);
    }

    const Celement oxygen(8, 8), lead(82, 126);
    const BassFusion below = BassFusionCrossSection(oxygen, lead, 76, 0, BarrierTransmission::Classical);
    EXPECT_EQ(below.classical_mb, 0);
    // Wong's formula, integrated numerically over Gaussian barriers of 76.48 +- 1.00 MeV. One barrier gives 2.45 mb.
    EXPECT_NEAR(below.quantum_mb, 16.65, 0.15);
    EXPECT_EQ(BassFusionCrossSection(oxygen, lead, 76, -76.1, BarrierTransmission::Classical).quantum_mb, 0)
        << "no energy for the compound nucleus";
}

// Far above the barrier ever fewer partial waves fuse. Measured, rounded: the plateaus of light ions (Kovar et al., Phys.
// Rev. C 20 (1979) 1305) and all reactions of 10 MeV protons (Carlson, At. Data Nucl. Data Tables 63 (1996) 93).
TEST_F(Fusion, MeasuredAboveTheBarrier)
{
    struct Case {
        Celement projectile, target;
        double eCm, measured_mb;
    };
    for (const Case& c : {Case{{6, 6}, {6, 6}, 20, 950}, Case{{8, 8}, {8, 8}, 25, 1050},
                          Case{{1, 0}, {29, 34}, 9.8, 890}}) {
        SCOPED_TRACE(c.projectile.GetName() + " + " + c.target.GetName());
        for (const auto shape : {BarrierTransmission::Classical, BarrierTransmission::QuantumMechanical})
            EXPECT_NEAR(BassFusionCrossSection(c.projectile, c.target, c.eCm, 1000, shape).crossSection_mb / c.measured_mb, 1, 0.15);
    }
}

TEST_F(Fusion, AngularMomenta)
{
    // 40Ar on 208Pb at 220 MeV in the centre of mass.
    ReactionNew reaction(Celement(18, 22), Celement(82, 126), 1);
    reaction.SetCMEnergy(220);
    EXPECT_NEAR(reaction.eCm, 220, 1e-9);
    EXPECT_NEAR(reaction.excitation, 220 + reaction.q, 1e-9);

    const double critical = reaction.lCritical;
    EXPECT_TRUE(reaction.BarrierForL(critical, true).hasPocket);
    EXPECT_FALSE(reaction.BarrierForL(critical + 1, true).hasPocket);

    // An incoming wave turns back where its energy is potential energy.
    const double turning = reaction.OuterTurningPoint(150, 40);
    EXPECT_NEAR(reaction.TotalPotential(turning, 40), 150, 1e-4);
    EXPECT_LE(reaction.OuterTurningPoint(reaction.eCm, reaction.lDirect - 1), reaction.halfDensityRadii);
    EXPECT_GT(reaction.OuterTurningPoint(reaction.eCm, reaction.lDirect), reaction.halfDensityRadii);

    // Near the barrier the sum over the partial waves is the closed form.
    reaction.SetCMEnergy(165);
    double sum = 0;
    const BarrierSpread spread(reaction.projectile, reaction.target, reaction.barrier.height_MeV,
                               reaction.barrier.radius_fm);
    for (int l = 0; l < 300; ++l) {
        const double height = reaction.barrier.height_MeV + reaction.CentrifugalPotential(reaction.barrier.radius_fm, l);
        sum += spread.Average([&](double shift) {
            return reaction.GetPartialWaveArea(l) / (1 + std::exp(2 * M_PI * (height + shift - reaction.eCm) / 3));
        });
    }
    EXPECT_NEAR(sum / reaction.fusion.quantum_mb, 1, 0.02);
}

TEST_F(Fusion, FormationProbability)
{
    ReactionNew calcium(Celement(20, 28), Celement(82, 126), 5), iron(Celement(26, 32), Celement(82, 126), 5);
    EXPECT_NEAR(calcium.formationLimit, 0.935, 0.001);
    EXPECT_NEAR(iron.formationLimit, 2.6e-4, 0.05e-4);
    EXPECT_EQ(calcium.formationProbability, 1) << "the option is off";
    Options().Probabilty_CN = 1;
    calcium.SetEnergy(5);
    EXPECT_LT(calcium.formationProbability, 0.935);
    EXPECT_GT(calcium.formationProbability, 0);
    calcium.SetEnergy(3);
    EXPECT_LT(calcium.formationProbability, 1e-3) << "where nothing is captured: not that of the energy before";
}

TEST_F(Fusion, GrazingBelowTheBarrier)
{
    ReactionNew reaction(Celement(18, 22), Celement(82, 126), 2);
    EXPECT_EQ(reaction.quarterPointAngle, 180);
    EXPECT_EQ(reaction.lGrazing, 0);
    EXPECT_EQ(reaction.csKox, 0);
    EXPECT_EQ(reaction.grazingDistance, 0);
    reaction.SetEnergy(0);
    EXPECT_EQ(reaction.energy_MeVu, 0.0001);
    EXPECT_EQ(reaction.fusion.crossSection_mb, 0);
}
