/*
 * Checks the geometry of a collision that shears nucleons off a projectile, and the excitation
 * energy the remaining prefragment gets. Fireball is set to a projectile, a target and an energy,
 * and then turns a remaining mass into an impact parameter, a cut or a ring of cross section; the
 * excitation models take that geometry. Expected values come from closed formulas, sum rules or
 * separate calculations. The last tests take the geometry from the current beam, target and
 * settings instead.
 */
#include "beamontarget.h"
#include "evaporation/excitation.h"
#include "evaporation/fireball.h"
#include "evaporation/prefragment.h"
#include "nucdata/collision/losscrosssection.h"

#include <cmath>

namespace {
constexpr double pi = 3.14159265358979;

// Nuclear radius in fm, written out here so that the tests do not lean on the code they check:
// about 2.29 for A = 9 and 7.30 for A = 238.
double RadiusByHand(double A) { return 1.28 * std::cbrt(A) - 0.76 + 0.8 / std::cbrt(A); }
}

// A hole drilled straight through the middle of a sphere has a volume known since Archimedes.
TEST(Abrasion, CentralCollisionDrillsAHole)
{
    Fireball geometry;
    geometry.Set(Celement(92, 146), Celement(4, 5), 500, false);
    const double hole = RadiusByHand(9) / RadiusByHand(238);
    // A central hole of radius r leaves the share (1 - r^2/R^2)^1.5 of a sphere. Here r/R is about
    // 0.313, so some 203.9 of the 238 nucleons stay.
    const double remaining = 238 * std::pow(1 - hole * hole, 1.5);
    // Just above that mass the collision is nearly central, so 0 to 1 fm will do. Just below it
    // there is no solution, which is told by -1.
    EXPECT_NEAR(geometry.GetImpactParameter(remaining + 0.3), 0.5, 0.5);
    EXPECT_EQ(geometry.GetImpactParameter(remaining - 0.3), -1) << "no collision leaves fewer nucleons";
}

TEST(Abrasion, RingsAddUpToAllReactions)
{
    for (const auto& [Z, N] : {std::pair{18, 22}, {20, 28}, {54, 82}, {92, 146}}) {
        Fireball geometry;
        geometry.Set(Celement(Z, N), Celement(82, 126), 400, true);
        // The answer is -1 where even a central collision leaves something; squared below, it
        // would count as a disc of 1 fm.
        const double nothingLeft = std::max(geometry.GetImpactParameter(0), 0.0);
        // The disc in which the whole projectile is swallowed, with 10 mb to the fm2. The rings
        // for 0 to A - 1 remaining nucleons lie around it.
        double sum = 10 * pi * nothingLeft * nothingLeft;
        for (int a = 0; a < Z + N; a++) sum += geometry.GetRingCrossSection(a);
        EXPECT_NEAR(sum / TotalReactionCrossSection(Z, Z + N, 82, 208, 400), 1, 1e-6) << "Z " << Z;
        geometry.Set(Celement(Z, N), Celement(82, 126), 1, true);
        // The outermost ring, one nucleon removed, is the last to vanish as the energy drops.
        EXPECT_LT(geometry.GetRingCrossSection(Z + N - 1), 1e-9) << "below the Coulomb barrier";
    }
}

TEST(Abrasion, SplitsOfAMassAddUpToOne)
{
    for (int a : {20, 44, 47}) {
        double sum = 0;
        // Z runs over impossible splits too, such as 47 neutrons out of 28. These must add 0 for
        // the sum to be one.
        for (int Z = 0; Z <= a; Z++) sum += AbrasionHypergeometricFactor(Z, a - Z, 20, 28);
        EXPECT_NEAR(sum, 1, 1e-9) << a;
    }
    // four protons and no neutron out of 48Ca: 20 19 18 17 / (48 47 46 45)
    EXPECT_NEAR(AbrasionHypergeometricFactor(16, 28, 20, 28), 20. * 19 * 18 * 17 / (48. * 47 * 46 * 45), 1e-9);
}

// Worked out independently from the formulas of the papers: a light and a deep cut, and a heavy target.
TEST(Abrasion, CutsAndTheirExcitation)
{
    struct Case {
        const char* what;
        Celement projectile, target;
        int remaining;
        double b_fm, surface_fm2, distortion, chordProjectile_fm, chordTarget_fm;
        // In the order of the checks below. The second grows by 40/3 MeV for each nucleon removed
        // (13.3, 80, 507), the last by 13 (13, 78, 494).
        double excitation_MeV[4];
    };
    const Case cases[] = {
        {"48Ca + 9Be, a nucleon", {20, 28}, {4, 5}, 47, 5.49, 2.8, 1.03, 5.17, 3.11, {36.4, 13.3, 13.3, 13}},
        {"48Ca + 9Be, six nucleons", {20, 28}, {4, 5}, 42, 4.03, 18.2, 1.23, 7.45, 4.43, {69.6, 80.0, 79.8, 78}},
        {"238U + 208Pb, 38 nucleons", {92, 146}, {82, 126}, 200, 9.92, 51.1, 1.30, 13.35, 10.24, {150, 507, 505, 494}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        Fireball geometry;
        geometry.Set(c.projectile, c.target, 500, false);
        const Fireball::Cut cut = geometry.GetCut(c.remaining);
        EXPECT_NEAR(geometry.GetImpactParameter(c.remaining), c.b_fm, 0.01);
        EXPECT_NEAR(cut.surfaceExcess_fm2, c.surface_fm2, 0.1);
        EXPECT_NEAR(cut.distortion, c.distortion, 0.01);
        EXPECT_NEAR(cut.chordProjectile_fm, c.chordProjectile_fm, 0.01);
        EXPECT_NEAR(cut.chordTarget_fm, c.chordTarget_fm, 0.01);
        EXPECT_NEAR(ExcitationEnergyGeometrical(geometry, c.remaining).mean_MeV, c.excitation_MeV[0], 0.6);
        EXPECT_NEAR(ExcitationEnergyGaimard(geometry, c.remaining).mean_MeV, c.excitation_MeV[1], 0.6);
        EXPECT_NEAR(ExcitationEnergyParametrised(geometry, c.remaining).mean_MeV, c.excitation_MeV[2], 0.6);
        EXPECT_NEAR(ExcitationEnergyExponential(geometry, c.remaining).mean_MeV, c.excitation_MeV[3], 0.6);
    }
}

// Whatever the model, its density is one with the mean and the width it states.
TEST(Abrasion, ExcitationDensities)
{
    Fireball geometry;
    geometry.Set(Celement(82, 126), Celement(29, 34), 500, false);
    for (int remaining : {207, 206, 198, 150}) {
        const PrefragmentExcitation models[] = {
            ExcitationEnergyGeometrical(geometry, remaining), ExcitationEnergyGaimard(geometry, remaining),
            ExcitationEnergyParametrised(geometry, remaining), ExcitationEnergyExponential(geometry, remaining)};
        for (const PrefragmentExcitation& model : models) {
            SCOPED_TRACE("model " + std::to_string(static_cast<int>(model.model)) + ", A " + std::to_string(remaining));
            double sum = 0, mean = 0, square = 0;
            // The step follows the width, so narrow and broad densities get equal detail, and 25
            // widths past the mean take in a slow exponential tail. A width of 0 would make the
            // step 0 and the loop endless.
            const double step = model.width_MeV / 200, end = model.mean_MeV + 25 * model.width_MeV;
            for (double E = step / 2; E < end; E += step) {
                const double density = model.Density(E) * step;
                sum += density;
                mean += density * E;
                square += density * E * E;
            }
            EXPECT_NEAR(sum, 1, 2e-3);
            // The sum has been checked by now, since it must be one for a cut density too. The
            // stated mean and width are compared just where the cut at 0 removes next to nothing.
            const bool cutAtZero = model.mean_MeV < 3 * model.width_MeV &&
                                   (model.model == ExcitationModel::Geometrical || model.model == ExcitationModel::Parametrised);
            if (cutAtZero) continue;    // a Gaussian that begins at 0 is shifted
            EXPECT_NEAR(mean / model.mean_MeV, 1, 0.01);
            EXPECT_NEAR(std::sqrt(square - mean * mean) / model.width_MeV, 1, 0.02);
        }
    }
    // a hole is on average a third of the well deep: Gaimard and Schmidt, Nucl. Phys. A531 (1991) 709
    EXPECT_NEAR(ExcitationEnergyGaimard(geometry, 198).mean_MeV, 10 * 40 / 3., 1e-9);
}

// Cold fragments need many holes near the surface of the well. While the sum of d energies stays below the depth of the well,
// its distribution is a polynomial: 2^d sum over k of (d over k) (-1)^k x^(d+k)/(d+k)!.
TEST(Abrasion, FewHolesAddUpToLittleEnergy)
{
    Fireball geometry;
    geometry.Set(Celement(82, 126), Celement(4, 5), 1000, false);
    for (int d : {1, 2, 4, 8}) {
        const PrefragmentExcitation model = ExcitationEnergyGaimard(geometry, 208 - d, 40);
        const double limit_MeV = 8, x = limit_MeV / 40;
        // The term for k = 0, (2x)^d / d!, where tgamma(d + 1) is d!.
        double expected = 0, term = std::pow(2 * x, d) / std::tgamma(d + 1.0);
        for (int k = 0; k <= d; k++) {
            expected += term;
            // Ratio of neighbouring terms, which spares the factorials. For d = 1 and x = 0.2 the
            // terms are 0.4 and -0.04, so the sum is 0.36 = 1 - (1 - x)^2.
            term *= -x * (d - k) / ((k + 1.0) * (d + k + 1.0));
        }
        double sum = 0;
        for (double E = 0.005; E < limit_MeV; E += 0.01) sum += 0.01 * model.Density(E);
        // Compared as a ratio, because for eight holes the expected value is only about 1e-8 and
        // an absolute tolerance would accept 0.
        EXPECT_NEAR(sum / expected, 1, 0.1) << d;
    }
}

TEST_F(BeamOnTarget, PrefragmentLiesBetweenFragmentAndBeam)
{
    for (int method : {0, 1})
        for (const auto& [Z, N] : {std::pair{16, 26}, {14, 16}, {20, 26}, {19, 28}, {10, 12}}) {
            // Abrasion and evaporation both only take nucleons away, so the prefragment is at
            // least as heavy as the fragment and at most as heavy as the beam.
            const PrefragmentSearch search = PrefragmentExcitationDistributions(AbrasionGeometry(), Celement(Z, N), method);
            EXPECT_GE(search.finalMass, Z + N) << method << ", Z " << Z;
            EXPECT_LE(search.finalMass, 48) << method << ", Z " << Z;
            EXPECT_LE(search.correctedProbability, search.probability);
        }
    // For the beam nucleus itself both bounds meet at 48.
    const PrefragmentSearch beam = PrefragmentExcitationDistributions(AbrasionGeometry(), Celement(20, 28));
    EXPECT_EQ(beam.finalMass, 48);
}

TEST_F(BeamOnTarget, GeometryFollowsBeamAndTarget)
{
    const double before = AbrasionGeometry().GetMaxImpactParameter();
    SetBeam(92, 146, 1000);
    // By the radii above, the sum for the two nuclei grows from about 6.4 to 9.6 fm, a factor of
    // 1.5. A geometry kept from the old beam would fail here.
    EXPECT_GT(AbrasionGeometry().GetMaxImpactParameter(), before * 1.3);
    // Without this correction the largest impact parameter is the plain sum of both radii.
    // Changing a setting must renew the geometry just as a new beam does.
    Settings().evaporation.geomAACorrection = 0;
    EXPECT_NEAR(AbrasionGeometry().GetMaxImpactParameter(), RadiusByHand(238) + RadiusByHand(9), 1e-6);
    EXPECT_EQ(AbrasionGeometry().GetProjectileA(), 238);
}
