/*
 * Checks the two-detector table of a nuclear reaction against conservation laws, textbook formulas
 * and worked numbers. The helpers build an input from a reaction, a beam energy and a target foil;
 * At then fixes one of four angles and computes the whole table from it. The tests compare its
 * angles, energies, cross sections and count rates, and at the end the curves drawn from the same
 * reaction. Inputs are passed by value or copied before they are changed, so a case does not
 * disturb its neighbours.
 */
#include "reactions/kinematics/monitor.h"

#include "nucdata/kinematics.h"
#include "reactions/kinematics/rutherfordplot.h"
#include "testexperiment.h"

#include <gmock/gmock.h>

namespace {

using MonitorTest = TestExperiment;
using S = MonitorSettings;
using testing::HasSubstr;

// Takes the mass number A, whereas the braces for a Celement hold Z and N: 9Be is Foil(4, 9) here
// but {4, 5} there. The constructor gets only Z, so the mass is set afterwards on ingredient 0.
Compound Foil(int Z, int A, double thickness_mgcm2 = 1)
{
    Compound foil(Z, thickness_mgcm2, ThicknessUnit::MgCm2);
    foil.SetIngredientMass(0, A);
    return foil;
}

// The partners must be in place before DeriveResidual, which works out the remaining nucleus from
// them. Scattering calls leave c empty.
MonitorInput Reaction(ReactionKind kind, Celement a, double energy, const Compound& target, Celement c = {})
{
    MonitorInput input;
    input.partners = {{a, Celement(target), c, {}}, {}, kind};
    input.partners.DeriveResidual();
    input.target = target;
    // One number serves both fields: MeV per nucleon for an ion, plain MeV for a neutral particle.
    input.ionEnergy_MeVu = input.settings.neutralEnergy_MeV = energy;
    input.ionIntensity_pps = 1e10;
    // Z = 0 means a photon or a neutron, and the particle setting has to agree with the first
    // partner.
    if (a.GetZ() == 0) input.settings.particle = a.IsGamma() ? BeamParticle::Gamma : BeamParticle::Neutron;
    return input;
}

MonitorInput Argon() { return Reaction(ReactionKind::Scattering, {18, 22}, 100, Foil(4, 9)); }

// The angle is stored in the slot of its own mode, as the table reads the slot that angleMode
// points to. Direction 0 takes the forward solution where one laboratory angle has two, 1 the
// other.
MonitorTable At(MonitorInput input, int mode, double angle, int direction = 0)
{
    input.settings.angleMode = mode;
    input.settings.angles[mode] = angle;
    input.settings.searchDirection = direction;
    return MonitorTable(input);
}

// Energy and momentum in MeV, computed apart from the tested code. The beam runs along z and the
// reaction lies in the x-z plane.
struct FourVector {
    double E, px, pz;
    FourVector(const Celement& nucleus, double excitation, double energy, double angle_deg)
    {
        // Excitation adds to the rest mass. A photon has u = 0 and so m = 0, which makes its
        // momentum equal to its energy.
        const double u = nucleus.GetNuclearMass(), m = u * MassUnit_MeV + excitation;
        // Energies of nuclei are per mass unit and are multiplied by the mass; that of a photon is
        // already the total.
        E = m + energy * (u > 0 ? u : 1);
        const double p = std::sqrt(E * E - m * m);
        px = p * std::sin(DegToRad(angle_deg));
        pz = p * std::cos(DegToRad(angle_deg));
    }
};

}

// Tries 15 angles per case, from 3 to 171 degrees in the centre of mass. Each table must conserve
// energy and momentum, and must come out again when it is entered through any of its other three
// angles.
TEST_F(MonitorTest, EnergyAndMomentumAreConserved)
{
    // 236U splits into 140Xe and 96Sr. Its 20 MeV of excitation are partly kept by the fragments,
    // which hold 8 and 5 MeV.
    MonitorInput fission = Reaction(ReactionKind::Breakup, {92, 144}, 24, Foil(4, 9), {54, 86});
    fission.partners.excitation_MeV = {20, 0, 8, 5};
    // 48Ca goes to 48Ca, so the residual has neither protons nor neutrons: it is the photon that
    // carries off the 3.83 MeV.
    MonitorInput decay = Reaction(ReactionKind::Breakup, {20, 28}, 100, Foil(4, 9), {20, 28});
    decay.partners.excitation_MeV[0] = 3.83;
    const std::pair<const char*, MonitorInput> cases[] = {
        {"elastic", Argon()},
        {"transfer", Reaction(ReactionKind::TwoBody, {20, 28}, 10, Foil(1, 2), {20, 29})},
        {"neutron beam", Reaction(ReactionKind::TwoBody, MakeParticle(0, 1), 14, Foil(3, 6), {2, 2})},
        {"gamma beam", Reaction(ReactionKind::TwoBody, MakeParticle(0, 0), 20, Foil(1, 2), {1, 0})},
        {"fission", fission},
        {"gamma emission", decay}};
    for (const auto& [what, input] : cases) {
        SCOPED_TRACE(what);
        const auto& [a, b, c, d] = input.partners.nuclei;
        const auto& ex = input.partners.excitation_MeV;
        // FourVector multiplies by the mass, so a neutron energy is divided by it first: 14 MeV /
        // 1.00866 u = 13.88 MeV/u.
        const double perUnit = a.GetZ() == 0 && !a.IsGamma() ? 1 / a.GetNuclearMass() : 1;    // neutrons come in MeV
        const FourVector beam(a, ex[0], input.GetBeamEnergy() * perUnit, 0), target(b, 0, 0, 0);
        // In a breakup the beam particle decays by itself, so the rest energy of the target must
        // stay out of the balance.
        const double before = beam.E + (input.partners.kind == ReactionKind::Breakup ? 0 : target.E);
        for (double cm = 3; cm < 180; cm += 12) {
            const MonitorTable t = At(input, S::CmC, cm);
            ASSERT_TRUE(t.HasAngles());
            const FourVector first(c, ex[2], t.monitors[0].labEnergy, t.angles[S::LabC]);
            const FourVector second(d, ex[3], t.monitors[1].labEnergy, t.angles[S::LabD]);
            EXPECT_NEAR(first.E + second.E, before, 1e-6) << cm;
            EXPECT_NEAR(first.pz + second.pz, beam.pz, 1e-4) << cm;
            // Both angles are counted as positive although the products fly to opposite sides, so
            // equal px means that the sideways momenta cancel.
            EXPECT_NEAR(first.px, second.px, 1e-4) << cm;

            // the same table from each of the other angles, on the branch that this one lies on
            for (const int mode : {S::CmD, S::LabC, S::LabD}) {
                // A laboratory angle can belong to two angles in the centre of mass, one on either
                // side of cmAngleOfMax; CmD has no such ambiguity. The subtraction gives index 0
                // for LabC and 1 for LabD, so these two modes must stay consecutive in that order.
                const bool behind = mode != S::CmD && cm > t.reaction.cmAngleOfMax[mode - S::LabC];
                const MonitorTable again = At(input, mode, t.angles[mode], behind);
                EXPECT_NEAR(again.angles[S::CmC], cm, 1e-4) << mode;
                // The tolerance is a fraction of the rate itself, so a rate of exactly zero has to
                // come back as exactly zero.
                for (const int i : {0, 1})
                    EXPECT_NEAR(again.monitors[i].rate_pps, t.monitors[i].rate_pps,
                                1e-4 * std::abs(t.monitors[i].rate_pps));
            }
        }
    }
}

TEST_F(MonitorTest, ArgonOnBeryllium)
{
    const MonitorTable t = At(Argon(), S::CmC, 60);
    EXPECT_NEAR(t.angles[S::LabC], 9.854, 0.001);
    EXPECT_NEAR(t.monitors[0].labEnergy, 84.67, 0.01);
    EXPECT_NEAR(t.reaction.maxAngle[0], 13.03, 0.01);

    // 14 degrees lies past the 13.03 degrees that the ion can reach. The table then has no rate
    // for it and shows the centre-of-mass angle of the maximum instead.
    const MonitorTable beyond = At(Argon(), S::LabC, 14);
    EXPECT_TRUE(beyond.beyondMaximum);
    EXPECT_EQ(beyond.monitors[0].rate_pps, NoValue);
    EXPECT_EQ(beyond.angles[S::CmC], t.reaction.cmAngleOfMax[0]);
}

// The rate must equal beam intensity times atoms per cm2 times cross section times solid angle, as
// long as the detector is so small that the cross section hardly changes across it.
TEST_F(MonitorTest, CountsOfASmallDetector)
{
    Compound plastic = Foil(6, 12);
    // Ingredient 1 is hydrogen with two atoms per carbon, which makes the foil CH2.
    plastic.SetIngredientUsed(1, true);
    plastic.SetIngredientZ(1, 1);
    plastic.SetIngredientAtoms(1, 2);
    // Atoms of the struck element per cm2 in 1 mg/cm2: 6.022e23 * 1e-3 / 9 = 6.7e19 for beryllium.
    // A CH2 unit weighs 12 + 2 * 1.008 = 14.016 and holds one carbon.
    const struct { const char* what; MonitorInput input; double atoms_cm2; } cases[] = {
        {"Rutherford", Argon(), 6.022e20 / 9},
        {"the carbon of CH2", Reaction(ReactionKind::Scattering, {18, 22}, 10, plastic), 6.022e20 / 14.016},
        {"given cross section", Reaction(ReactionKind::TwoBody, {2, 2}, 10, plastic, {1, 0}), 6.022e20 / 14.016}};
    for (const auto& [what, input, atoms] : cases)
        for (const int i : {0, 1}) {
            SCOPED_TRACE(what);
            MonitorInput small = input;
            // 0.4 cm by 0.2 cm at 100 cm is 0.08 / 1e4 = 8e-6 sr.
            small.settings.detectors[i] = {0.4, 0.2, 100};
            const MonitorResult m = At(small, S::CmC, 40).monitors[i];
            // 1e-27 converts mb to cm2, and the quotient of the rate and the hand calculation is
            // 1.
            EXPECT_NEAR(m.rate_pps / (1e10 * atoms * 1e-27 * m.labCrossSection * 0.08 / 1e4), 1, 0.01) << i;
        }

    // A cross section of zero is a valid entry and must give a rate of zero.
    MonitorInput none = cases[2].input;
    none.crossSection = 0;
    EXPECT_EQ(MonitorTable(none).monitors[0].rate_pps, 0) << "not that of Rutherford";
}

// 48Ca on gold against (Z1 Z2 e2 / 2pv)^2 / sin^4(theta/2), with the masses 47.942 and 196.923 u of the nuclei. Only at low
// energies is 2pv as much as 4E.
TEST_F(MonitorTest, RutherfordScatteringOfFastBeams)
{
    const double u = 931.494, m1 = 47.942 * u, m2 = 196.923 * u;
    for (const double energy : {5., 140., 345., 1000.}) {
        // Total energy and momentum of the beam in the laboratory, in MeV.
        const double E1 = m1 + 47.942 * energy, p = std::sqrt(E1 * E1 - m1 * m1);
        // Momentum in the centre of mass: p * m2 divided by the total energy there.
        const double inFrame = p * m2 / std::sqrt(m1 * m1 + m2 * m2 + 2 * E1 * m2);
        // p / E1 is the velocity v in units of c, and 1.43996 MeV fm is e2.
        const double length_fm = 20 * 79 * 1.43996 / (2 * inFrame * p / E1);
        // The angle is 2 degrees, hence the sine of 1 degree. 1 fm2 is 10 mb.
        const double expected_mbsr = 10 * length_fm * length_fm / std::pow(std::sin(DegToRad(1)), 4);
        // The foil is so thin that energy loss cannot shift the result.
        const MonitorInput input = Reaction(ReactionKind::Scattering, {20, 28}, energy, Foil(79, 197, 1e-6));
        EXPECT_NEAR(At(input, S::CmC, 2).cmCrossSection / expected_mbsr, 1, 0.001) << energy;
    }
}

// No detector sees ions beyond the largest angle, and around it they crowd: a third of those of the last degree fly in its
// last tenth.
TEST_F(MonitorTest, CountsUpToTheLargestAngle)
{
    MonitorInput input = Argon();
    input.ionEnergy_MeVu = 10;
    const double largest = MonitorTable(input).reaction.maxAngle[0];
    // The width is 2 * tan(0.05 degrees) * 1000 = 1.745 cm at 1000 cm, so the detector spans 0.1
    // degree.
    input.settings.detectors[0] = {0.4, 2 * std::tan(DegToRad(0.05)) * 1000, 1000};
    // Centred 0.04 below the maximum, the detector reaches from 0.09 below it to 0.01 beyond,
    // where no ions arrive.
    const MonitorTable t = At(input, S::LabC, largest - 0.04);
    double sum = 0;    // over the ring that the detector covers, in small steps of the angle in the centre of mass
    const ReactionCinematiqueDistribution& r = t.reaction;
    // The sum runs from the lower edge of the detector to the largest angle, on the forward branch
    // that At takes by default.
    const double first = r.ConvertAngle(largest - 0.09, 0, false), last = r.cmAngleOfMax[0];
    for (int i = 0; i < 1000; ++i) {
        const double cm = first + (i + 0.5) * (last - first) / 1000;
        sum += RutherfordCrossSection(r, cm) * std::sin(DegToRad(cm)) * DegToRad(last - first) / 1000;
    }
    // Solid angle divided by sin(theta) * dtheta leaves the azimuth in radians that the detector
    // covers. The sum above therefore carries no factor of 2 pi.
    const double azimuth = t.monitors[0].labSolidAngle_msr / 1000 / (std::sin(DegToRad(largest - 0.04)) * DegToRad(0.1));
    EXPECT_NEAR(t.monitors[0].rate_pps / (1e10 * r.targetDensity * sum * azimuth), 1, 0.02);
}

TEST_F(MonitorTest, SolidAngleIsTheSameAtEveryAngle)
{
    for (const double angle : {0., 0.2, 0.5, 10.}) {
        const MonitorResult m = At(Argon(), S::LabC, angle).monitors[0];
        EXPECT_NEAR(m.labSolidAngle_msr, 0.2, 1e-4) << "2 cm2 at 1 m";
        // Seen from the target the detector extends about 0.28 degrees from its centre. At 0 and
        // 0.2 degrees the beam hits it, and such a detector gets no rate.
        EXPECT_EQ(m.inBeam, angle < 0.28);
        EXPECT_EQ(HasValue(m.rate_pps), !m.inBeam);
        // The window is several times wider in the centre of mass, where 60 degrees correspond to
        // just 9.854 in the laboratory. It must keep its width at 0 degrees too.
        EXPECT_GT(m.cmWindow.halfWidth, 1);
    }
}

TEST_F(MonitorTest, IdenticalNucleiInterfere)
{
    // At 90 degrees both amplitudes are equal, and the ratio to Rutherford is 2 + 2 * (-1)^(2s) /
    // (2s + 1): 4 for spin 0, and 2 - 1 = 1 for spin 1/2.
    const struct { int A; double spin, ratio; } cases[] = {{12, 0, 4}, {13, 0.5, 1}};
    for (const auto& [A, spin, ratio] : cases) {
        MonitorInput input = Reaction(ReactionKind::Scattering, {6, A - 6}, 0.5, Foil(6, A));
        const double rutherford = At(input, S::CmC, 90).cmCrossSection;
        input.mott = true;
        input.spin = spin;
        EXPECT_NEAR(At(input, S::CmC, 90).cmCrossSection / rutherford, ratio, 0.005);
    }
}

TEST_F(MonitorTest, WayOutOfTheTarget)
{
    MonitorInput input = Reaction(ReactionKind::Scattering, {2, 2}, 5, Foil(79, 197));
    // By default an ion scattered backwards leaves through the entrance face without crossing the
    // foil, so it loses nothing.
    const MonitorResult back = At(input, S::LabC, 120).monitors[0];
    EXPECT_EQ(back.detectorEnergy, back.labEnergy);
    input.settings.place = ReactionPlace::Exit;
    const MonitorTable t = At(input, S::LabC, 120);
    // With the reaction at the exit face, the beam has crossed the full foil first. An ion at 120
    // degrees then goes back over 1 / cos(60 degrees) = 2 thicknesses, and being slower it loses
    // slightly more than twice as much.
    const double lossIn = 5 - t.reaction.beamEnergy;
    EXPECT_NEAR((t.monitors[0].labEnergy - t.monitors[0].detectorEnergy) / lossIn, 2.1, 0.1) << "twice the path";

    // This foil stops the beam before the exit face, where the reaction is still set to happen.
    input.target = Foil(79, 197, 1000);
    EXPECT_TRUE(MonitorTable(input).noReaction);
}

TEST_F(MonitorTest, ThresholdAndOptimumQ)
{
    // 7Li(p,n)7Be opens at 1.881 MeV
    for (const double energy_MeV : {1.87, 1.89}) {
        // Division by the proton mass of 1.00728 u turns MeV into MeV/u. The two energies lie just
        // on either side of the threshold, 1.644 * (1 + 1.007 / 7.014) = 1.88 MeV.
        const MonitorTable t(Reaction(ReactionKind::TwoBody, {1, 0}, energy_MeV / 1.00728, Foil(3, 7), {4, 3}));
        EXPECT_NEAR(t.q_MeV, -1.644, 0.001);
        EXPECT_EQ(t.belowThreshold, energy_MeV < 1.881);
        EXPECT_EQ(t.AllowsKinematicsPlots(), !t.belowThreshold);
        EXPECT_EQ(HasValue(t.monitors[0].labCrossSection), !t.belowThreshold);
    }

    MonitorInput input = Reaction(ReactionKind::TwoBody, {8, 8}, 8, Foil(82, 208), {6, 6});
    const MonitorTable cold(input);
    // 16O + 208Pb to 12C + 212Po: the charge product falls to 504 / 656 = 0.768 of its value, and
    // 128 * 208 / 224 = 118.9 MeV in the centre of mass give -27.5 MeV.
    EXPECT_NEAR(cold.optimumQ_MeV, (6 * 84. / (8 * 82) - 1) * 128 * 208 / 224, 0.05);
    // The second round starts from nuclei that are already excited and must give the same answer,
    // not add to it. The energy is shared in proportion to mass, 12 to 212.
    for (int press = 0; press < 2; ++press) {
        const auto [c, d] = ShareOptimumExcitation(input, MonitorTable(input));
        input.partners.excitation_MeV = {0, 0, c, d};
        EXPECT_NEAR(MonitorTable(input).q_MeV, cold.optimumQ_MeV, 1e-9);
        EXPECT_NEAR(c / d, 12. / 212, 1e-9);
    }
}

TEST_F(MonitorTest, Plots)
{
    const MonitorInput input = Reaction(ReactionKind::Scattering, {8, 8}, 8, Foil(82, 208));
    const MonitorTable t(input);
    const Plot kinematics = MakeKinematicsPlot(t.reaction, GetPlotView(input, t));
    EXPECT_EQ(kinematics.panes[1].axes.y.title, "Angle of $208$Pb [Lab-deg]");
    EXPECT_NEAR(kinematics.panes[0].xMarker.centre, 50, 0.01);
    const Curve& energy = std::get<CurveSet>(kinematics.panes[2].content).curves[0];
    // The curve starts at forward angles, where the ion still has to cross the foil and comes out
    // below 8 MeV/u.
    EXPECT_LT(energy.y.front(), 7.95) << "behind the target";
    // Elastic scattering straight back leaves ((208 - 16) / (208 + 16))^2 = 0.735 of the energy,
    // or 5.88 MeV/u.
    EXPECT_NEAR(energy.y.back(), 8 * std::pow(192. / 224, 2), 0.02) << "straight back, out of the entrance face";

    // at 90 degrees b = a = Z Z e2 / (2 E) for slow beams, and the cross section is a squared
    const Plot rutherford = MakeRutherfordPlot(t.reaction);
    // 944.6 / 237.7 = 3.97 fm. Point 500 of the curves is taken as 90 degrees, and the factor 10
    // below converts fm2 to mb.
    const double a = 8 * 82 * 1.44 / (2 * 128 * 208. / 224);
    EXPECT_NEAR(std::get<CurveSet>(rutherford.panes[1].content).curves[0].y[500] / a, 1, 0.01);
    EXPECT_NEAR(std::get<CurveSet>(rutherford.panes[0].content).curves[0].y[500] / (10 * a * a), 1, 0.02);
    EXPECT_NEAR(rutherford.panes[2].yMarker.centre, 12.5, 1) << "they graze at the sum of their radii";
    EXPECT_THAT(rutherford.lines[1], HasSubstr("(vertical lines)"));
}
