/*
 * Checks the relativistic kinematics of two-body reactions and the cross sections built on it. A
 * table of reactions runs through two general tests: one balances energy and momentum at whole
 * centre-of-mass angles, the other turns centre-of-mass angles into laboratory ones and back. The
 * remaining tests compare single cases with fixed numbers or textbook formulas.
 * ReactionCinematique keeps the answer for one angle in its members, so SolveAtAngle has to come
 * before they are read, while ReactionCinematiqueDistribution is asked for an angle and stays
 * unchanged.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "beamontarget.h"
#include "nucdata/kinematics.h"
#include "platform/novalue.h"
#include "reactions/reactioncinematique.h"

namespace {

// Protons come first, then neutrons: {18, 22} further down is 40Ar, and the photon has neither.
const Celement Photon(0, 0, -1, false), Neutron(0, 1, -1, false);

// Beam a on target b gives c and d, and excitation follows the same order, in MeV. With breakup
// set, a itself falls apart into c and d and b takes no part, so a must bring the energy along: 12
// MeV of excitation for 9Be into 8Be and a neutron.
struct Reaction {
    const char* what;
    double energy;
    Celement a, b, c, d;
    double excitation[4];
    bool breakup;
};

const Reaction Reactions[] = {
    {"elastic, inverse kinematics", 100, {18, 22}, {4, 5}, {18, 22}, {4, 5}, {0, 0, 0, 0}, false},
    {"elastic, forward kinematics", 5, {4, 5}, {18, 22}, {4, 5}, {18, 22}, {0, 0, 0, 0}, false},
    {"equal masses", 20, {6, 6}, {6, 6}, {6, 6}, {6, 6}, {0, 0, 0, 0}, false},
    {"pick-up into excited products", 40, {20, 28}, {6, 6}, {19, 28}, {7, 6}, {0, 0, 3.5, 2.1}, false},
    {"neutron out", 8, {1, 1}, {4, 5}, {5, 5}, Neutron, {0, 0, 0, 0}, false},
    {"neutron in", 14, Neutron, {13, 14}, {11, 13}, {2, 2}, {0, 0, 0, 0}, false},
    {"radiative capture", 2, {1, 0}, {6, 6}, {7, 6}, Photon, {0, 0, 0, 0}, false},
    {"photon in", 30, Photon, {8, 8}, {7, 8}, {1, 0}, {0, 0, 0, 0}, false},
    {"break-up in flight", 60, {4, 5}, {1, 0}, {4, 4}, Neutron, {12, 0, 0, 0}, true},
    {"gamma ray of a fast nucleus", 100, {10, 22}, {1, 0}, {10, 22}, Photon, {0.792, 0, 0, 0}, true},
    {"highly relativistic", 1000, {92, 146}, {82, 126}, {92, 145}, {82, 127}, {0, 0, 20, 0}, false},
};

struct Momentum {
    double energy, along, across;
};

// Adds rest and kinetic energy and splits the momentum along the beam and across it. For angles
// from 0 to 180 degrees across is never negative, so it doesn't tell on which side of the beam a
// particle flies.
Momentum Of(const RelativElement& particle, double angle_deg)
{
    const double p = particle.GetMomentum(), angle = DegToRad(angle_deg);
    return {particle.GetRestEnergy() + particle.GetKineticEnergy(), p * std::cos(angle), p * std::sin(angle)};
}

}    // namespace

using TwoBody = BeamOnTarget;

TEST_F(TwoBody, ConservesEnergyAndMomentum)
{
    for (const Reaction& r : Reactions) {
        SCOPED_TRACE(r.what);
        ReactionCinematique reaction(r.energy, r.a, r.excitation[0], r.b, r.excitation[1], r.c, r.excitation[2], r.d,
                                     r.excitation[3], r.breakup);
        ASSERT_TRUE(reaction.IsPossible());
        const Momentum beam = Of(reaction.a, 0);
        // In a break-up the whole energy is that of the beam particle; counting the rest energy of
        // b as well would spoil the balance.
        const double before = beam.energy + (r.breakup ? 0 : reaction.b.GetRestEnergy());
        for (int theta = 0; theta <= 180; ++theta) {
            reaction.SolveAtAngle(theta);
            const Momentum c = Of(reaction.c, reaction.angleC), d = Of(reaction.d, reaction.angleD);
            // The tolerances scale with the total energy, since the reactions range from a few
            // nucleons to uranium on lead.
            ASSERT_NEAR(c.energy + d.energy, before, 1e-9 * before) << theta;
            ASSERT_NEAR(c.along + d.along, beam.along, 1e-7 * before) << theta;
            // The products leave on opposite sides of the beam, so their sideways momenta cancel
            // when the two sizes are equal.
            ASSERT_NEAR(c.across, d.across, 1e-7 * before) << theta;
        }
    }
}

// 40Ar on 9Be: 40Ar 84.673 MeV/u at 9.854 degrees, 9Be 612.37 MeV at 58.282 degrees, no 40Ar beyond 13.033 degrees.
TEST_F(TwoBody, ElasticScatteringAtSixtyDegrees)
{
    const Celement ar(18, 22), be(4, 5);
    ReactionCinematique reaction(100, ar, 0, be, 0, ar, 0, be, 0, false);
    reaction.SolveAtAngle(60);
    EXPECT_NEAR(reaction.c.GetEnergyPerNucleon(), 84.673, 0.001);
    EXPECT_NEAR(reaction.angleC, 9.854, 0.001);
    EXPECT_NEAR(reaction.d.GetKineticEnergy(), 612.37, 0.01);
    EXPECT_NEAR(reaction.angleD, 58.282, 0.001);
    // In elastic scattering on a lighter nucleus the sine of the largest angle is the ratio of the
    // masses: 9.012 / 39.96 = 0.2255, which is 13.03 degrees.
    EXPECT_NEAR(reaction.maxAngle[0], 13.033, 0.001);
    EXPECT_DOUBLE_EQ(reaction.maxAngle[1], 90) << "a recoil never goes back";
    EXPECT_NEAR(reaction.GetQValue(), 0, 1e-9);
}

TEST_F(TwoBody, AnglesThereAndBack)
{
    for (const Reaction& r : Reactions) {
        SCOPED_TRACE(r.what);
        const ReactionCinematiqueDistribution reaction(r.energy, r.a, r.b, r.c, r.d, r.excitation[0], r.excitation[1],
                                                       r.excitation[2], r.excitation[3], r.breakup);
        for (int product = 0; product < 2; ++product) {
            double largest = 0;
            // The scan in steps of 0.25 degrees can miss the exact top, hence the wide tolerance
            // of 0.05 below.
            for (double theta = 0; theta <= 180; theta += 0.25) largest = std::max(largest, reaction.LabAngleAt(theta, product));
            EXPECT_NEAR(reaction.maxAngle[product], largest, 0.05);
            EXPECT_NEAR(reaction.LabAngleAt(reaction.cmAngleOfMax[product], product), reaction.maxAngle[product], 1e-3);

            // Ten shares from 0.05 to 0.95. The maximum itself stays out: where two branches meet
            // there, the slope is zero and the ratio of solid angles has no finite value.
            for (double share = 0.05; share < 1; share += 0.1) {
                const double lab = share * reaction.maxAngle[product];
                // The flag picks the branch: false gives the smaller centre-of-mass angle that
                // leads to this laboratory angle, true the larger. Where there is only one such
                // angle both may be equal, which the comparison below allows.
                const double front = reaction.ConvertAngle(lab, product, false);
                const double behind = reaction.ConvertAngle(lab, product, true);
                EXPECT_NEAR(reaction.LabAngleAt(front, product), lab, 1e-4);
                EXPECT_NEAR(reaction.LabAngleAt(behind, product), lab, 1e-4);
                EXPECT_LE(front, behind + 1e-9);

                // The ratio of solid angles is the slope of the angles.
                const double step = 1e-3;
                const double labStep = reaction.LabAngleAt(front + step, product) - reaction.LabAngleAt(front - step, product);
                // sin(lab) dlab / (sin(cm) dcm) is the laboratory solid angle per centre-of-mass
                // solid angle, so its product with SolidAngleRatio must be 1. The sign is dropped
                // because the laboratory angle can fall while the centre-of-mass angle grows.
                const double slope = std::sin(DegToRad(lab)) * labStep / (std::sin(DegToRad(front)) * 2 * step);
                EXPECT_NEAR(reaction.SolidAngleRatio(front, product) * std::abs(slope), 1, 1e-3);
            }
        }
        EXPECT_EQ(reaction.LabAngleAt(-30, 0), -reaction.LabAngleAt(30, 0));
    }
}

TEST_F(TwoBody, Threshold)
{
    // 7Li(p,n)7Be opens at 1.8803 MeV.
    const Celement p(1, 0), li(3, 4), be(4, 3);
    // The beam energy is given per mass unit, so an energy in MeV has to be divided by the mass:
    // 1.879 / 1.0073 = 1.865. The two values tried lie just below and just above the threshold.
    const double massOfProton = p.GetNuclearMass();
    EXPECT_FALSE(ReactionCinematique(1.879 / massOfProton, p, 0, li, 0, be, 0, Neutron, 0, false).IsPossible());
    EXPECT_TRUE(ReactionCinematique(1.882 / massOfProton, p, 0, li, 0, be, 0, Neutron, 0, false).IsPossible());
    // Below the threshold there are no angles to convert, and the answer is a plain 0.
    const ReactionCinematiqueDistribution closed(1, p, li, be, Neutron, 0, 0, 0, 0, false);
    EXPECT_EQ(closed.ConvertAngle(10, 0, false), 0);
    EXPECT_EQ(closed.SolidAngleRatio(10, 0), 0);
}

TEST_F(TwoBody, RutherfordScattering)
{
    const Celement alpha(2, 2), gold(79, 118);
    ReactionCinematiqueDistribution reaction(1.25, alpha, gold, alpha, gold, 0, 0, 0, 0, false);
    reaction.SetTargetDensity(1e-6);
    reaction.SetBeamIntensity(1e9);

    // Distance of closest approach d = Z1 Z2 e2/E; (d/4)^2 at 180 degrees.
    const double closest = 2 * 79 * 1.43996 / reaction.eCm_MeV;
    // For 5 MeV alpha particles the energy in the centre of mass is 4.90 MeV and d is 46.4 fm, so
    // (d/4)^2 is about 135 fm2. One fm2 is 10 mb, which makes 1346 mb/sr.
    EXPECT_NEAR(RutherfordCrossSectionAt(reaction, 180) / (10 * closest * closest / 16), 1, 0.002);

    double rate = 0;
    const int steps = 4000;
    for (int i = 0; i < steps; ++i) {
        // Midpoints of 4000 steps of 0.01 degrees between 20 and 60 degrees.
        const double theta = 20 + (i + 0.5) * 40 / steps;
        rate += RutherfordCrossSectionAt(reaction, theta) * std::sin(DegToRad(theta));
    }
    // The sum becomes a rate through the step in theta, the 30 degrees covered in phi, the target
    // density and the beam intensity, the last two as set above.
    rate *= DegToRad(40. / steps) * DegToRad(30) * 1e-6 * 1e9;
    EXPECT_NEAR(reaction.CountRateBetween(20, 60, 30, 0) / rate, 1, 1e-5);
    EXPECT_EQ(reaction.CountRateBetween(0, 60, 30, 0), NoValue) << "Rutherford scattering has no total";

    // Two identical bosons: four times the single amplitude at 90 degrees, and the same on both sides of it.
    const Celement carbon(6, 6);
    ReactionCinematiqueDistribution identical(1, carbon, carbon, carbon, carbon, 0, 0, 0, 0, false);
    const double classical = RutherfordCrossSectionAt(identical, 90);
    // The classical value has to be taken before this switch, as both come from the same object.
    identical.mott = true;
    EXPECT_TRUE(IsIdenticalPair(identical));
    EXPECT_NEAR(RutherfordCrossSectionAt(identical, 90) / classical, 4, 0.01);
    EXPECT_NEAR(RutherfordCrossSectionAt(identical, 70) / RutherfordCrossSectionAt(identical, 110), 1, 0.01);
}
