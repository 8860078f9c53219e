/*
 * Tests the kinematics of fission fragments and two-body products, from a single pair of fragments
 * to the energy and angle matrix of a whole beam. The yields give the pair that leads to a final
 * fragment, and MatrixKinem boosts its sphere of velocities into the laboratory. Cuts in angle and
 * energy then act on that matrix one after another, each seeing what the former left, and
 * ProjectMatrix gives the share that remains. The results are held against velocity addition,
 * published energies and a simulation with random directions. Beam, target and mechanism have to
 * be set before the kinematics are computed.
 */
#include "beamontarget.h"
#include "evaporation/abrasionfission.h"
#include "evaporation/fissioncs.h"
#include "nucdata/kinematics.h"
#include "nucdata/tables/mass.h"
#include "numerics/random.h"
#include "reactions/matrixkinem.h"
#include "reactions/montecarlofissionplot.h"

#include <cmath>

// 238U at 1000 MeV/u on 208Pb, excited to 13 MeV. The yields must belong to the nucleus of the
// beam, so the two are changed together.
struct FissionFragments : BeamOnTarget {
    FissionCS yields{Celement(92, 146), Mechanism::CoulombFission};
    MatrixKinem kinematics;

    FissionFragments()
    {
        SetBeam(92, 146, 1000);
        SetTarget(82, 208);
        Options().mechanism = Mechanism::CoulombFission;
        // The excitation energy has to be set before the yields are computed from it.
        yields.SetExcitationEnergy(13);
        yields.ComputeZNYields();
        kinematics.Resize(128);
    }
};

// Kinetic energy of both fragments: 0.1189 Z^2/A^(1/3) + 7.3 = 169.7 MeV (Viola, Kwiatkowski, Walker, PRC 31 (1985) 1550).
TEST_F(FissionFragments, TotalKineticEnergy)
{
    // Averages the kinetic energy of both fragments over the final fragments, weighted by their
    // yields.
    double sum = 0, weights = 0;
    for (int Z = 30; Z <= 62; ++Z)
        for (int N = 40; N <= 100; ++N) {
            const double yield = yields.GetYield(Z, N);
            FissionPair pair;
            // Fragments without yield or without a possible partner are left out of the mean,
            // weight included.
            if (yield <= 0 || !FissionFragmentKinematics(Celement(Z, N), yields, pair)) continue;
            EXPECT_EQ(pair.fragment.GetA() + pair.partner.GetA(), 238);
            // The pair is taken as it leaves the scission point, before neutrons evaporate. Its
            // masses therefore add up to 238, and the fragment is at least as heavy as the final
            // nucleus.
            EXPECT_GE(pair.fragment.GetA(), Z + N);
            // Mass times velocity stands in for the momentum. At speeds near 0.04 c the
            // relativistic factor differs from 1 by about 0.001, which the tolerance of 0.002
            // covers.
            const double momentum = pair.fragment.GetNuclearMass() * BetaFromEnergy(pair.fragmentEnergy_MeVu);
            EXPECT_NEAR(pair.partner.GetNuclearMass() * BetaFromEnergy(pair.partnerEnergy_MeVu) / momentum, 1, 0.002);
            // Energies are per mass unit, so they are multiplied by the masses before they are
            // added.
            sum += yield * (pair.fragment.GetNuclearMass() * pair.fragmentEnergy_MeVu +
                            pair.partner.GetNuclearMass() * pair.partnerEnergy_MeVu);
            weights += yield;
        }
    EXPECT_NEAR(sum / weights, 169.7, 5);
}

// Seen from the beam, 132Sn has a velocity near 1.1 cm/ns to all sides: that gives its energies and its largest angle.
TEST_F(FissionFragments, SphereInTheLaboratory)
{
    const Celement tin(50, 82);
    // Before any cut the complete sphere is kept, so the share is 1.
    ASSERT_NEAR(kinematics.ComputeReactionKinematics(tin, &yields, nullptr, 1000, MatrixKinem::AfterTarget), 1, 1e-9);
    const MatrixKinem::EnergyRecord& record = kinematics.GetRecord(MatrixKinem::AfterTarget);

    FissionPair pair;
    ASSERT_TRUE(FissionFragmentKinematics(tin, yields, pair));
    const double beta = BetaFromEnergy(1000), own = BetaFromEnergy(pair.fragmentEnergy_MeVu);
    EXPECT_NEAR(own * 29.979, 1.1, 0.15);
    // Velocities add relativistically for a fragment sent straight forward, and with the sign
    // reversed for one sent backward: 0.876 and 0.037 give 0.884 and 0.867.
    EXPECT_NEAR(record.highest, EnergyFromBeta((beta + own) / (1 + beta * own)), 0.1);
    EXPECT_NEAR(record.lowest, EnergyFromBeta((beta - own) / (1 - beta * own)), 0.1);
    const double gammaOwn = GammaFromEnergy(pair.fragmentEnergy_MeVu), gamma = GammaFromEnergy(1000);
    // The largest angle follows from the ratio of the fragment's own momentum per mass to that of
    // the beam: 0.0367 / 1.816 is about 20 mrad.
    EXPECT_NEAR(record.maxAngle, 1000 * std::asin(gammaOwn * own / (gamma * beta)), 0.05);
    EXPECT_NEAR(kinematics.EvaluateAtEnergy(1000), record.highest - record.lowest, 1e-6);
    EXPECT_NEAR(kinematics.SetReferenceEnergy(1000), record.maxAngle, 0.05);

    // isotropic: every energy is equally likely
    EXPECT_NEAR(kinematics.ProjectMatrix(), 1, 1e-6);
    // The laboratory energy is linear in the cosine of the emission angle, and for isotropic
    // emission this cosine is evenly spread. The spectrum is therefore a flat box whose middle is
    // its mean.
    EXPECT_NEAR(kinematics.GetDistribution().GetMinValue() / kinematics.GetDistribution().GetMaxValue(), 1, 1e-6);
    EXPECT_NEAR(kinematics.GetCentralValue(), (record.highest + record.lowest) / 2, 0.01);

    // colder fragments are faster
    kinematics.ComputeReactionKinematics(tin, &yields, nullptr, 1000, MatrixKinem::LessExcited);
    // Three excitation variants now exist side by side, and these calls must leave the AfterTarget
    // record, to which the reference above points, as it was.
    kinematics.ComputeReactionKinematics(tin, &yields, nullptr, 1000, MatrixKinem::MoreExcited);
    EXPECT_GT(kinematics.GetRecord(MatrixKinem::LessExcited).highest, record.highest);
    EXPECT_LT(kinematics.GetRecord(MatrixKinem::MoreExcited).highest, record.highest);
}

// The cuts against a plain count of random fragments.
TEST_F(FissionFragments, CutsAgreeWithRandomFragments)
{
    const Celement tin(50, 82);
    ASSERT_GT(kinematics.ComputeReactionKinematics(tin, &yields, nullptr, 1000, MatrixKinem::AfterTarget), 0);
    // A copy this time, so the limits below stay fixed while the cuts are applied.
    const MatrixKinem::EnergyRecord record = kinematics.GetRecord(MatrixKinem::AfterTarget);
    constexpr double halfX = 9, halfY = 14;    // mrad
    // The window runs from the reference energy to a tenth of the range below the top, so it cuts
    // at both ends.
    const double lowest = record.reference, highest = record.highest - 0.1 * (record.highest - record.lowest);

    FissionPair pair;
    FissionFragmentKinematics(tin, yields, pair);
    // Momentum and energy per unit of rest mass: p is gamma * beta and e is gamma of the fragment
    // as seen from the beam.
    const double p = std::sqrt(std::pow(GammaFromEnergy(pair.fragmentEnergy_MeVu), 2) - 1), e = std::hypot(p, 1);
    const double gamma = GammaFromEnergy(1000), beta = BetaFromEnergy(1000);
    // The fixed seed makes the count repeatable. With 400000 fragments its statistical error is
    // below 0.001, well inside the tolerances.
    SeedRandom(5);
    int inX = 0, inXY = 0, inAll = 0;
    constexpr int count = 400000;
    for (int i = 0; i < count; ++i) {
        const double theta = RandomPolarAngle(), phi = RandomAzimuth();
        // Lorentz boost along the beam. It changes the forward momentum and leaves the one across
        // untouched.
        const double along = gamma * (p * std::cos(theta) + beta * e), across = p * std::sin(theta);
        // Here the boosted energy per rest mass is gamma in the laboratory; less 1 and times the
        // mass unit it is MeV/u.
        const double energy = (gamma * (e + beta * p * std::cos(theta)) - 1) * MassUnit_MeV;
        // The cuts come in the same order as in the matrix below: x, then y, then energy. The
        // counters are nested accordingly.
        if (std::fabs(1000 * across * std::cos(phi) / along) > halfX) continue;
        ++inX;
        if (std::fabs(1000 * across * std::sin(phi) / along) > halfY) continue;
        ++inXY;
        if (energy >= lowest && energy <= highest) ++inAll;
    }

    // 1200 channels over 120 mrad make steps of 0.1 mrad, fine enough for the edges at 9 and 14
    // mrad.
    distribution window(-60, 60, 1200);
    window.FillRectangleSharp(2 * halfX, 0);
    EXPECT_NEAR(kinematics.Evaluate(0, window), double(inX) / count, 0.01);
    window = distribution(-60, 60, 1200);
    window.FillRectangleSharp(2 * halfY, 0);
    // A cut returns the share of what reached it, so the count is divided by inX here and by inXY
    // for the energy. ProjectMatrix refers to the full sphere and is compared with the total
    // count.
    EXPECT_NEAR(kinematics.Evaluate(1, window), double(inXY) / inX, 0.01);
    EXPECT_NEAR(kinematics.CutEnergy(lowest, highest), double(inAll) / inXY, 0.02);
    EXPECT_NEAR(kinematics.ProjectMatrix(), double(inAll) / count, 0.01);
    for (int plane : {0, 1}) {
        // Both angular projections must contain the same surviving share, and nothing 2 mrad
        // outside the slit that cut them.
        const distribution& angles = kinematics.GetRowOrColumn(plane);
        EXPECT_NEAR(angles.IntegralTrapezoid(), double(inAll) / count, 0.012);
        EXPECT_EQ(angles.Value(plane == 0 ? halfX + 2 : halfY + 2), 0);
    }
    // The window lies far below the lowest energy, so nothing passes, and the emptied matrix stays
    // usable.
    EXPECT_EQ(kinematics.CutEnergy(lowest - 60, lowest - 50), 0);
    EXPECT_EQ(kinematics.ProjectMatrix(), 0);
}

TEST_F(FissionFragments, EnergiesBehindALayer)
{
    ASSERT_GT(kinematics.ComputeReactionKinematics(Celement(50, 82), &yields, nullptr, 1000, MatrixKinem::AfterTarget), 0);
    const double low = kinematics.GetDistribution().GetLowEdge(), high = kinematics.GetDistribution().GetHighEdge();
    // The lists pair energies before the layer with energies behind it. The losses of 120, 100 and
    // 80 MeV/u stretch the spectrum, but no fragment is lost.
    kinematics.MapEnergies({low, (low + high) / 2, high}, {low - 120, (low + high) / 2 - 100, high - 80});
    EXPECT_NEAR(kinematics.GetDistribution().GetLowEdge(), low - 120, 1e-6);
    EXPECT_NEAR(kinematics.GetDistribution().GetHighEdge(), high - 80, 1e-6);
    EXPECT_NEAR(kinematics.ProjectMatrix(), 1, 0.01);
    // Energies of zero or less mean stopped ions. Both ends map to negative values, so every
    // energy between them does as well.
    kinematics.MapEnergies({0, 2000}, {-10, -5});
    EXPECT_EQ(kinematics.ProjectMatrix(), 0) << "all have stopped";
}

TEST_F(FissionFragments, ImpossibleFragments)
{
    // An element above uranium cannot come from its fission. The share is 0, and the matrix must
    // be empty, not left over from an earlier fragment.
    EXPECT_EQ(kinematics.ComputeReactionKinematics(Celement(93, 140), &yields, nullptr, 1000, MatrixKinem::AfterTarget), 0);
    EXPECT_EQ(kinematics.ProjectMatrix(), 0);
    FissionPair pair;
    // With all 92 protons in one fragment there is none left for the partner.
    EXPECT_FALSE(FissionFragmentKinematics(Celement(92, 100), yields, pair));
}

// 40Ar + 9Be, elastic: from 40Ar at 100 MeV/u and 60 degrees in the centre of mass to 84.673 MeV/u, at most 13.033 degrees.
TEST_F(FissionFragments, TwoBodyReaction)
{
    Options().mechanism = Mechanism::TwoBody;
    SetBeam(18, 22, 100);
    SetTarget(4, 9);
    ASSERT_NEAR(kinematics.ComputeReactionKinematics(Celement(18, 22), nullptr, nullptr, 100, MatrixKinem::AfterTarget), 1, 1e-9);
    const MatrixKinem::EnergyRecord& record = kinematics.GetRecord(MatrixKinem::AfterTarget);
    EXPECT_NEAR(record.highest, 100, 1e-6);
    EXPECT_NEAR(record.maxAngle, DegToMrad(13.033), 0.1);
    // The energy is linear in the cosine, so 60 degrees lie (1 - 0.5) / 2 = 0.25 of the range
    // below the top.
    EXPECT_NEAR(record.highest - 0.25 * (record.highest - record.lowest), 84.673, 0.01);    // cosine of 60 degrees
    EXPECT_EQ(kinematics.GetOwnNucleus(), nullptr);
    // Is takes the mass number first, then Z.
    EXPECT_TRUE(kinematics.partner.Is(9, 4));

    // 7Li hits the protons of polyethylene where these are chosen; 7Be then keeps most of the energy.
    SetBeam(3, 4, 8);
    target = Compound(6, 1, ThicknessUnit::MgCm2);
    target.SetMixture().SetIngredientUsed(1, true);
    target.SetIngredientZ(1, 1);
    target.SetIngredientAtoms(1, 2);
    // The main ingredient decides which nucleus is struck. It is hydrogen here, so 7Li + p gives
    // 7Be and a neutron, A = 1 and Z = 0, as partner.
    target.SetMainIngredient(1);
    ASSERT_GT(kinematics.ComputeReactionKinematics(Celement(4, 3), nullptr, nullptr, 8, MatrixKinem::AfterTarget), 0);
    EXPECT_TRUE(kinematics.partner.Is(1, 0));
}

TEST_F(FissionFragments, PictureOfOneFragment)
{
    FissionPair pair;
    FissionFragmentKinematics(Celement(50, 82), yields, pair);
    // The pair found from the yields is passed on with its excitation energies, so the plot works
    // with the same fragments as the matrix.
    const ReactionCinematique reaction(1000, Projectile(), 13, Celement(82, 126), 0, pair.fragment, pair.fragmentExcitation_MeV,
                                       pair.partner, pair.partnerExcitation_MeV, true);
    MonteCarloFissionSettings settings;
    double x, y;
    // With the default status nothing is drawn and the result is -1.
    EXPECT_EQ(MonteCarloFissionPlot(reaction, settings, 1000).FillAngularPlot(x, y), -1);

    settings.status = 1;
    settings.plotKind = MonteCarloFissionSettings::CmVzVx;
    SeedRandom(3);
    MonteCarloFissionPlot sphere(reaction, settings, 1000);
    // 29.979 cm/ns is the speed of light.
    const double speed = BetaFromEnergy(pair.fragmentEnergy_MeVu) * 29.979;
    double meanSquare = 0;
    for (int i = 0; i < 20000; ++i) {
        ASSERT_GE(sphere.FillAngularPlot(x, y), 0);
        EXPECT_LE(std::hypot(x, y), speed * 1.001);
        // For a velocity of fixed size and random direction, the mean square of any one component
        // is a third of the square of the speed.
        meanSquare += x * x / 20000;
    }
    EXPECT_NEAR(meanSquare / (speed * speed), 1 / 3., 0.01);
    EXPECT_NEAR(sphere.xHigh, speed, 0.15 * speed);

    // final fragments inside an acceptance
    settings.fragmentChoice = 1;
    settings.plotKind = MonteCarloFissionSettings::AxAy;
    settings.acceptanceX_mrad = 5;
    settings.acceptanceY_mrad = 8;
    // Without this spread the acceptance has sharp edges, and the limits can be tested exactly.
    settings.varianceX_mrad = settings.varianceY_mrad = 0;
    MonteCarloFissionPlot accepted(reaction, settings, 1000);
    int inside = 0;
    for (int i = 0; i < 5000; ++i) {
        const int status = accepted.FillAngularPlot(x, y);
        // A negative status means that the fragment was rejected, so x and y are not to be used.
        if (status < 0) continue;
        ++inside;
        EXPECT_LE(std::fabs(x), 5);
        EXPECT_LE(std::fabs(y), 8);
    }
    // The slits are narrower than the cone of about 20 mrad, so some fragments pass but fewer than
    // half.
    EXPECT_GT(inside, 100);
    EXPECT_LT(inside, 2500);
}

TEST_F(FissionFragments, FissileNucleiFlyAsFragments)
{
    Options().mechanism = Mechanism::AbrasionFissionHigh;
    Options().velocityMethod = 5;    // Morrissey
    AF_FissileRegion regions;
    regions.SetDefaults();
    // Indices 0 and 2 are the regions of low and high excitation. The results are energies per
    // nucleon, slightly below the 1000 MeV/u of the beam.
    const double low = InterpolateWidthModel(regions, 0, 1000), high = InterpolateWidthModel(regions, 2, 1000);
    EXPECT_LT(low, 1000);
    EXPECT_LT(high, low) << "more nucleons removed, more momentum lost";
    EXPECT_GT(high, 950);
    // The mechanism is a shared option, so the calculation must leave it as it found it.
    EXPECT_EQ(Options().mechanism, Mechanism::AbrasionFissionHigh);
}
