#include "beamontarget.h"
#include "evaporation/emexcitation.h"
#include "numerics/distribution/distribution.h"

#include <cmath>

// Equivalent photons of a lead nucleus that passes uranium at 1 GeV/u, worked out by hand from the Bessel functions of
// Bertulani and Baur, Phys. Rep. 163 (1988) 299, at b = 16.02 fm.
TEST_F(BeamOnTarget, EquivalentPhotons)
{
    SetBeam(92, 146, 1000);
    SetTarget(82, 208);
    double x12, x24;
    EXPECT_NEAR(VirtualPhotonNumber(12, Projectile(), target, 1000, Multipole::E1, &x12), 21.7, 0.05);
    EXPECT_NEAR(VirtualPhotonNumber(12, Projectile(), target, 1000, Multipole::M1), 15.1, 0.05);
    EXPECT_NEAR(VirtualPhotonNumber(12, Projectile(), target, 1000, Multipole::E2, &x12), 106.3, 0.1);
    x24 = AdiabaticityParameter(24, Projectile(), target, 1000);
    EXPECT_NEAR(x24 / x12, 2, 1e-12);
    EXPECT_EQ(VirtualPhotonNumber(0, Projectile(), target, 1000, Multipole::E1), 0);
    EXPECT_EQ(VirtualPhotonNumber(12, Projectile(), target, 0, Multipole::E1), 0);
}

TEST_F(BeamOnTarget, ExcitationOfUranium)
{
    SetBeam(92, 146, 1000);
    SetTarget(82, 208);
    distribution curve(0, 1, 280);
    InitEMExcitationDistribution(curve, 1000, 30);
    EXPECT_DOUBLE_EQ(curve.GetXmin(), 2);
    // the dipole of a long nucleus has two humps, at 10.8 and 13.8 MeV: Caldwell et al., PRC 21 (1980) 1215
    EXPECT_NEAR(curve.GetMaxPosition(), 10.8, 0.6);
    const double all = curve.Integral();
    for (double E : {5., 12., 25.}) {
        double parts = 0;
        for (Resonance part : {Resonance::Dipole, Resonance::IsoscalarQuadrupole, Resonance::IsovectorQuadrupole})
            parts += EMExcitation(E, Projectile(), target, 1000, part);
        EXPECT_NEAR(parts / EMExcitation(E, Projectile(), target, 1000, Resonance::Sum), 1, 1e-12);
    }

    // of the photons that are absorbed there, 25 to 40 percent make it fission (the same measurement)
    distribution fission(0, 1, 32);
    ASSERT_TRUE(RunEMExcitationFission(fission, 1000, 60));
    EXPECT_GT(fission.Integral() / all, 0.2);
    EXPECT_LT(fission.Integral() / all, 0.45);
    EXPECT_NEAR(fission.GetMean(), 13.5, 1.5);

    SetTarget(4, 9);
    distribution beryllium(0, 1, 32);
    ASSERT_TRUE(RunEMExcitationFission(beryllium, 1000, 60));
    EXPECT_LT(beryllium.Integral(), 0.01 * fission.Integral()) << "it grows with the square of the target charge";
}
