/*
 * Checks the conversions between energy per u, velocity, momentum and magnetic or electric
 * rigidity. Forward results are held against precise reference numbers, then each way back must
 * return the energy it started from. The last tests fix what comes out of input without a physical
 * answer and how the electric rigidity differs from the magnetic one.
 */
#include "nucdata/kinematics.h"

#include "nucdata/element.h"

#include <gtest/gtest.h>

// Worked out with 40 digits from rest energies of 931.494061 MeV per u.
TEST(Kinematics, HandCalculation)
{
    struct Case { double energy_MeVu, mass_u, charge, beta, brho_Tm, momentum_MeVc; };
    const Case cases[] = {
        {0.01, 4.0015, 2, 0.0046336311092910122, 0.028805691754141922, 17.271459151215271},
        {100, 1, 1, 0.42952861739995632, 1.4778763890415095, 443.05621787759621},
        {140, 47.9418, 20, 0.49421217096294096, 4.2341556594549886, 25387.359948281245},
        {430, 11.9967, 6, 0.72932210884408933, 6.6225455412721194, 11912.335843491513},
        {1500, 237.9976, 90, 0.92370880428603222, 19.811512797212041, 534540.81788621377},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.energy_MeVu);
        // Ratios are compared with 1, because the values span several orders of magnitude and need
        // the same relative precision.
        EXPECT_NEAR(BetaFromEnergy(c.energy_MeVu) / c.beta, 1, 1e-12);
        EXPECT_NEAR(BrhoFromEnergy(c.energy_MeVu, c.mass_u, c.charge) / c.brho_Tm, 1, 1e-12);
        EXPECT_NEAR(MomentumFromEnergyMass(c.mass_u, c.energy_MeVu) / c.momentum_MeVc, 1, 1e-12);
    }
}

TEST(Kinematics, EveryWayBackGivesTheEnergy)
{
    const Celement ion(20, 28, 19);
    for (const double energy : {1e-3, 0.5, 12.0, 140.0, 1000.0, 30000.0}) {
        SCOPED_TRACE(energy);
        const double m = 47.95, q = 19;
        EXPECT_NEAR(EnergyFromBrho(BrhoFromEnergy(energy, m, q), m, q) / energy, 1, 1e-12);
        // Less strict here and for beta: at 1e-3 MeV/u gamma exceeds 1 by only about 1e-6, so the
        // way back loses some six digits in a subtraction.
        EXPECT_NEAR(EnergyFromErho(ErhoFromEnergy(energy, m, q), m, q) / energy, 1, 1e-8);
        EXPECT_NEAR(EnergyFromBeta(BetaFromEnergy(energy)) / energy, 1, 1e-8);
        // A negative energy keeps its sign through momentum and back.
        EXPECT_NEAR(EnergyFromMomentum(ion, MomentumFromEnergy(ion, -energy, 3.8), 3.8) / -energy, 1, 1e-12);
        EXPECT_NEAR(EnergyFromRigidity(ion, RigidityFromEnergy(ion, energy, 3.8), 3.8) / energy, 1, 1e-12);
    }
}

TEST(Kinematics, WithoutAnAnswer)
{
    // Input without a meaning gives fixed values instead of NaN or infinity: an energy below zero
    // counts as rest, and gamma is capped at 1e20.
    EXPECT_EQ(GammaFromEnergy(-5), 1);
    EXPECT_EQ(BetaFromEnergy(0), 0);
    EXPECT_EQ(GammaFromBeta(1), 1e20);
    EXPECT_EQ(EnergyFromBeta(1), 0);
    // Charge 0 is treated as 1 here, but the conversion from momentum in the next line returns 0.
    EXPECT_EQ(BrhoFromEnergy(100, 12, 0), BrhoFromEnergy(100, 12, 1));
    EXPECT_EQ(BrhoFromMomentum(1000, 0), 0);
    // A ratio above 1 has no angle and gives -1, unless the excess is as small as rounding, about
    // 3e-8 in the next line.
    EXPECT_EQ(AngleFromRatio(2, 1), -1);
    EXPECT_EQ(AngleFromRatio(10.8225113, 10.822511), 0);    // equal but for the last digit
    EXPECT_EQ(AngleFromRatio(0, 1), 0);
    EXPECT_EQ(AngleFromRatio(1, 1), 0);
    EXPECT_NEAR(AbsSecantDeg(60), 2, 1e-12);
}

// The electric rigidity has a rest energy of its own, 932.764 MeV per u.
TEST(Kinematics, ElectricRigidity)
{
    const double brho = BrhoFromEnergy(100, 1, 1);
    // Magnetic rigidity times velocity would give the electric one. What remains is the ratio of
    // the two rest energies, about 1.00136.
    EXPECT_NEAR(ErhoFromEnergy(100, 1, 1) / (brho * BetaFromEnergy(100) * 299792458), 932.764 / 931.494061, 1e-7);
}
