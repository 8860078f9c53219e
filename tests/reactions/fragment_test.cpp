#include <gtest/gtest.h>

#include <array>
#include <cmath>

#include "beamontarget.h"
#include "nucdata/kinematics.h"
#include "numerics/distribution/distribution.h"
#include "reactions/fragmentvelocity.h"
#include "reactions/fragmentwidth.h"

using Fragment = BeamOnTarget;

// Worked out independently from the published formulas; in the frame of the projectile.
TEST_F(Fragment, VelocitiesAndWidths)
{
    struct Case {
        int projectileA, projectileZ;
        double energy;
        Celement fragment;
        double borrel, rami, morrissey;                    // velocity over that of the beam
        double goldhaber, morrisseyWidth;                  // MeV/c
        double separation, friedman, friedmanWithCoulomb;
        double convolutionPeak, convolutionMean, tau;
    };
    const Case cases[] = {
        {40, 18, 140, {14, 16}, 0.9904, 0.9943, 0.9834, 249.6, 275.1, 80, 167.3, 177.6, 0.9938, 0.9931, 113},
        {48, 20, 140, {16, 26}, 0.9959, 0.9982, 0.9929, 208.4, 213.1, 70, 139.9, 149.8, 0.9967, 0.9963, 90},
        {86, 36, 500, {32, 46}, 0.9992, 0.9997, 0.9989, 243.9, 246.1, 70, 136.8, 151.7, 0.9991, 0.9989, 137},
    };
    Options().Prefragment_Rami = 0;
    for (const Case& c : cases) {
        SCOPED_TRACE(c.fragment.GetName());
        SetBeam(c.projectileZ, c.projectileA - c.projectileZ, c.energy);
        const Cproj& beam = Projectile();
        EXPECT_NEAR(FragmentVelocityRatio(beam, c.fragment, c.energy, BorrelVelocity, false, target), c.borrel, 1e-4);
        EXPECT_NEAR(RamiVelocityRatio(c.fragment, c.energy), c.rami, 1e-4);
        EXPECT_NEAR(MorrisseyVelocityRatio(beam, c.fragment, c.energy), c.morrissey, 1e-4);
        EXPECT_NEAR(MomentumWidthByMechanism(c.fragment, GoldhaberWidth, true, false), c.goldhaber, 0.1);
        EXPECT_NEAR(MomentumWidthByMechanism(c.fragment, MorrisseyWidth, true, false), c.morrisseyWidth, 0.1);
        const auto friedman = [&](bool coulomb) {
            return FriedmanMomentumWidth(c.fragment.GetA(), c.fragment.GetZ(), c.projectileA, c.projectileZ, c.separation, coulomb);
        };
        EXPECT_NEAR(friedman(false), c.friedman, 0.1);
        EXPECT_NEAR(friedman(true), c.friedmanWithCoulomb, 0.1);
        const ConvolutionResult convolution = GetConvolutionResult(c.fragment, c.energy);
        EXPECT_NEAR(convolution.peakRatio, c.convolutionPeak, 1e-4);
        EXPECT_NEAR(convolution.meanRatio, c.convolutionMean, 1e-4);
        EXPECT_NEAR(convolution.tau, c.tau, 1);
    }
}

TEST_F(Fragment, ConvolutionDistributionMatchesItsResult)
{
    SetBeam(18, 22, 140);
    const Celement fragment(14, 16);
    ConvolutionResult result;
    distribution momentum = FragmentMomentumDistribution(fragment, 140, -1, &result);
    EXPECT_NEAR(momentum.GetSigmaFromFWHM(), result.width, 0.02 * result.width);
    const double meanEnergy = EnergyFromMomentum(fragment, momentum.GetMean());
    EXPECT_NEAR(BetaFromEnergy(meanEnergy) / BetaFromEnergy(140), result.meanRatio, 2e-4);
    EXPECT_GT(result.leftWidth, result.rightWidth) << "friction makes a tail to low momenta";
}

// The line is tuned by the velocity ratio and transmits the distribution; the dialog shows the single models.
TEST_F(Fragment, EveryModelKnowsPickupAndTheCentreOfMass)
{
    SetBeam(20, 28, 60);
    const Celement pickup(20, 29);
    const double beta = BetaFromEnergy(60);
    const auto meanRatio = [&] {
        return BetaFromMomentum(pickup, FragmentMomentumDistribution(pickup, 60).GetMean()) / beta;
    };
    // 9Be(48Ca, 49Ca)8Be with Q = 3.5 MeV
    Options().velocityMethod = ConvolutionVelocity;
    EXPECT_NEAR(meanRatio(), 0.9909, 5e-4);
    EXPECT_NEAR(FragmentVelocityRatioInTarget(Projectile(), pickup, 60), meanRatio(), 2e-4);

    // One of 49 nucleons has 265 MeV/c instead of 339.7: beta gamma falls by 0.449 %, beta by 0.396 %.
    Options().VelocityExceed = 0;
    EXPECT_NEAR(meanRatio(), 0.9960, 5e-4);
    EXPECT_NEAR(FragmentVelocityRatioInTarget(Projectile(), pickup, 60), meanRatio(), 2e-4);
    EXPECT_NEAR(MorrisseyVelocityRatio(Projectile(), pickup, 60), 0.9960, 1e-4);
    EXPECT_NEAR(RamiVelocityRatio(pickup, 60), 0.9960, 6e-4);

    SetBeam(18, 18, 10);    // Morrissey's formula alone gives 0.28
    EXPECT_NEAR(MorrisseyVelocityRatio(Projectile(), Celement(9, 10), 10), 36. / 45, 1e-3);
}

// Seen from the beam, light fragments of 48Ca are as fast as the heavy ones of the same distance from half its mass.
TEST_F(Fragment, SymmetricVelocities)
{
    SetBeam(20, 28, 140);
    const Cproj& beam = Projectile();
    for (const int method : {BorrelVelocity, RamiVelocity, ConvolutionVelocity, MorrisseyVelocity})
        for (const Celement& light : {Celement(2, 2), Celement(5, 7), Celement(9, 13)}) {
            const Celement heavy(20 - light.GetZ(), 28 - light.GetN());
            EXPECT_NEAR(FragmentVelocityRatio(beam, light, 140, method, false, target),
                        FragmentVelocityRatio(beam, heavy, 140, method, false, target), 1e-3) << method << " " << light.GetName();
        }
}

TEST_F(Fragment, VelocityLimits)
{
    SetBeam(20, 28, 140);
    const Cproj& beam = Projectile();
    const double slowest = beam.GetNuclearMass() / (beam.GetNuclearMass() + target.GetIngredientMass(0));

    EXPECT_EQ(FragmentVelocityRatioInTarget(beam, Celement(16, 26), 140, true), 1) << "the beam itself";
    Options().V0 = 0.1;
    EXPECT_NEAR(FragmentVelocityRatioInTarget(beam, Celement(16, 26), 140), slowest, 1e-12);
    EXPECT_NEAR(FragmentVelocityRatio(beam, Celement(16, 26), 140, CompoundVelocity, false, target), slowest, 1e-12);
    Options().V0 = 1.2;
    EXPECT_LT(FragmentVelocityRatioInTarget(beam, Celement(16, 26), 140), 1.05) << "the two-body limit";
    Options().VelocityExceed = 0;
    EXPECT_NEAR(FragmentVelocityRatioInTarget(beam, Celement(16, 26), 140), 1.2, 1e-12);
    Options().V0 = 1;

    // Picked-up nucleons bring less momentum than those of the beam; charge exchange is left alone on demand.
    EXPECT_LT(FragmentVelocityRatioInTarget(beam, Celement(21, 28), 140), 1);
    EXPECT_EQ(FragmentVelocityRatioInTarget(beam, Celement(21, 27), 140), 1);
    Options().ChargeExchangePfaff = 0;
    EXPECT_LT(FragmentVelocityRatioInTarget(beam, Celement(21, 27), 140), 1);

    Options().mechanism = Mechanism::CoulombFission;
    EXPECT_EQ(FragmentVelocityRatioInTarget(beam, Celement(10, 12), 140), 1);
    Options().mechanism = Mechanism::FusionResidue;
    EXPECT_NEAR(FragmentVelocityRatioInTarget(beam, Celement(22, 28), 140), slowest, 1e-12);
}

// In water the beam meets oxygen, whichever element is named first. No product is slower than the two together.
TEST_F(Fragment, VelocityLimitsInACompoundAreThoseOfItsMainElement)
{
    SetBeam(20, 28, 30);
    const Celement fragment(16, 20);
    SetTarget(8, 16);
    std::array<double, 6> onOxygen{};
    for (int method = 0; method < 6; ++method)
        onOxygen[method] = FragmentVelocityRatio(Projectile(), fragment, 30, method, true, target);
    SetTarget(1, 1);
    target.SetIngredientUsed(1, true);
    target.SetIngredientZ(1, 8);
    target.SetIngredientMass(1, 16);
    target.SetMainIngredient(-1);
    ASSERT_EQ(target.GetMainZ(), 8);
    for (int method = 0; method < 6; ++method)
        EXPECT_NEAR(FragmentVelocityRatio(Projectile(), fragment, 30, method, true, target), onOxygen[method], 1e-4)
            << method;
}

TEST_F(Fragment, WidthsThatAreNone)
{
    SetBeam(20, 28, 140);
    const Celement fragment(16, 26);
    EXPECT_EQ(MomentumWidthDefaultModel(fragment, true), 0);
    double parallel;
    const double across = PerpendicularMomentumWidth(fragment, false, &parallel);
    EXPECT_NEAR(parallel, 208.4, 0.1);
    // 200 MeV/c times the mass of the fragment over that of the beam, added in quadrature
    EXPECT_NEAR(across, std::hypot(208.4, 200 * std::sqrt(42. * 41 / (48 * 47))), 0.5);
    Options().mechanism = Mechanism::CoulombFission;
    EXPECT_EQ(MomentumWidthDefaultModel(fragment, false), 0);
}

// Behind fusion the recoil of one alpha particle, about 22 MeV here, outweighs that of several neutrons of 2 to 3 MeV.
TEST_F(Fragment, RecoilOfEvaporatedParticles)
{
    const Celement erbium(68, 90);
    const double neutrons = ThermalMomentumWidth(erbium, Celement(68, 87), 70);
    EXPECT_NEAR(neutrons, std::sqrt(3 * 2 * 939.6 * 2.8 / 3), 7);
    const double withAlpha = ThermalMomentumWidth(erbium, Celement(66, 85), 70);
    EXPECT_NEAR(std::sqrt(withAlpha * withAlpha - neutrons * neutrons), std::sqrt(2 * 3727.4 * 22 / 3), 15);
}
