/*
 * Checks the EPAX cross sections at two levels: the bare tables against reference values and for
 * smoothness, then the calculator that takes beam, target and options from the global settings.
 * The tests of the calculator therefore set the beam first. Loops over the methods rely on the
 * versions from EPAX_100 to EPAX_31a being consecutive numbers.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "beamontarget.h"
#include "nucdata/collision/losscrosssection.h"
#include "reactions/epax.h"

// Fragments on 9Be. 48Ni with 3.1a and 49Ni with 2.15 stand in the publications; the others were worked out from the
// published constants by an independent calculation. Deviation of one part in a thousand: the last digit printed.
TEST(Epax, ReferenceValues)
{
    struct Case {
        int projectileA, projectileZ, a, z;
        double version100, version215, version31a;
    };
    const Case cases[] = {
        {58, 28, 48, 28, 1.143e-16, 3.770e-11, 1.4076e-11}, {58, 28, 49, 28, 2.545e-13, 9.8005e-10, 4.016e-10},
        {112, 50, 100, 50, 3.336e-8, 6.628e-9, 7.888e-9},   {124, 54, 100, 50, 1.597e-9, 7.433e-9, 5.765e-9},
        {48, 20, 42, 16, 7.904e-2, 5.100e-2, 3.337e-2},     {48, 20, 44, 16, 4.330e-3, 2.572e-3, 1.056e-3},
        {48, 20, 40, 12, 5.232e-9, 3.206e-10, 2.024e-12},   {40, 18, 30, 14, 32.84, 18.82, 26.09},
        {78, 36, 70, 36, 1.168e-5, 7.480e-6, 6.494e-6},     {78, 36, 64, 32, 8.690e-2, 5.537e-2, 3.250e-2},
        {86, 36, 78, 28, 2.102e-8, 4.278e-9, 5.318e-10},    {136, 54, 128, 46, 4.883e-8, 8.827e-9, 5.152e-11},
        {208, 82, 200, 78, 2.063e-1, 2.145e-2, 1.988e-2},   {238, 92, 200, 78, 2.511e-3, 2.283e-3, 6.196e-5},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(std::to_string(c.projectileA) + " to A " + std::to_string(c.a) + " Z " + std::to_string(c.z));
        // The cases give A before Z, while the table wants Z first. Ratios are compared because
        // the values run from 1e-16 to above 30, where no absolute tolerance would serve.
        const auto value = [&](int method) { return EpaxTable(method, c.projectileZ, c.projectileA, 9).Get(c.z, c.a); };
        EXPECT_NEAR(value(EPAX_100) / c.version100, 1, 1e-3);
        EXPECT_NEAR(value(EPAX_215) / c.version215, 1, 1e-3);
        EXPECT_NEAR(value(EPAX_31a) / c.version31a, 1, 1e-3);
    }
    EXPECT_NEAR(EPAX1ChargeDispersion(238, 92, 200), 83.947, 1e-3);
    EXPECT_NEAR(EPAX1ChargeDispersion(48, 20, 40), 17.716, 1e-3);
}

// The slope of the yields changes slowly along a chain of isotopes.
TEST(Epax, YieldsOfIsotopesHaveNoStep)
{
    const struct { int Z, A; } beams[] = {{50, 132}, {92, 238}, {82, 208}, {54, 136}, {28, 78}, {20, 48}, {8, 24}, {50, 112}};
    for (int method = EPAX_100; method <= EPAX_31a; ++method)
        for (const auto& beam : beams) {
            const EpaxTable table(method, beam.Z, beam.A, 9);
            for (int z = beam.Z; z > beam.Z / 2; --z)
                for (int a = 2 * z; a < beam.A - 1; ++a) {
                    const double before = table.Get(z, a - 1), here = table.Get(z, a), next = table.Get(z, a + 1);
                    // Tiny or zero yields are skipped, as they have no useful logarithm.
                    if (!(before > 1e-15 && here > 1e-15 && next > 1e-15)) continue;
                    // The second difference of the logarithm, zero for a steady slope: 1e-3, 1e-4,
                    // 1e-5 give log10(1) = 0, while 1e-3, 1e-3, 1e-5 give log10(100) = 2 and fail.
                    ASSERT_LT(std::abs(std::log10(here * here / before / next)), 1.5)
                        << beam.A << " to A " << a << " Z " << z << " method " << method;
                }
        }
}

using EpaxTest = BeamOnTarget;

TEST_F(EpaxTest, OnlyNucleiThatCanBeFragments)
{
    SetBeam(20, 28, 140);
    EPAX epax;
    for (int method = EPAX_100; method <= EPAX_31a; ++method) {
        EXPECT_EQ(epax.CrossSection(20, 48, method), 0) << "the beam itself";
        EXPECT_EQ(epax.CrossSection(21, 48, method), 0) << "charge exchange";
        EXPECT_EQ(epax.CrossSection(0, 10, method), 0);
        EXPECT_EQ(epax.CrossSection(11, 10, method), 0) << "more protons than nucleons";
        // Includes nuclei that cannot exist, such as those of protons alone, and those with more
        // protons than the beam. The two bounds also turn away NaN and infinity.
        for (int a = 1; a < 48; ++a)
            for (int z = 1; z <= a; ++z) {
                const double value = epax.CrossSection(z, a, method);
                ASSERT_TRUE(value >= 0 && value < 1e4) << "A " << a << " Z " << z << " method " << method << ": " << value;
            }
    }
}

TEST_F(EpaxTest, NoPickUp)
{
    for (int method = EPAX_100; method <= EPAX_31a; ++method) {
        // Lead-208 has 126 neutrons, so A 206 with Z 80 just fits and A 207 would need one more.
        // Nickel-58 has 28 protons, so Z 29 is refused.
        const EpaxTable ofLead(method, 82, 208, 9), ofNickel(method, 28, 58, 9);
        EXPECT_GT(ofLead.Get(80, 206), 0);
        EXPECT_EQ(ofLead.Get(80, 207), 0) << "127 neutrons";
        EXPECT_EQ(ofNickel.Get(29, 57), 0) << "29 protons";
    }
}

TEST_F(EpaxTest, UserCoefficients)
{
    SetBeam(36, 50, 140);
    // Switches off the lower limit for helium, so that the user version with its default
    // coefficients must equal the published one exactly.
    Options().EPAX_p_H = 0;
    EPAX epax;
    EXPECT_EQ(epax.CrossSection(28, 78, EPAX_215_user), epax.CrossSection(28, 78, EPAX_215)) << "the published ones";
    // The same calculator is asked again on purpose: a value remembered from before the change
    // would give a ratio of 1.
    Options().EPAX_p_Norm = 2;
    EXPECT_NEAR(epax.CrossSection(34, 78, EPAX_215_user) / epax.CrossSection(34, 78, EPAX_215), 2, 1e-12)
        << "a change must reach a calculator that is in use";

    // Half an alpha particle leaves in every reaction; the parametrisation alone misses it by far.
    Options().EPAX_p_Norm = 1;
    Options().EPAX_p_H = 1;
    // The limit is taken from the total reaction cross section of the beam, 86Kr, on 9Be at 140
    // MeV/u.
    const double reactions = TotalReactionCrossSection(36, 86, 4, 9, 140);
    EXPECT_GE(epax.CrossSection(2, 4, EPAX_215_user), 0.5 * reactions);
}

TEST_F(EpaxTest, CompoundTarget)
{
    SetBeam(20, 28, 140);
    EPAX epax;
    SetTarget(6, 12);
    const double carbon = epax.CrossSection(16, 40, EPAX_215);
    SetTarget(1, 1);
    const double hydrogen = epax.CrossSection(16, 40, EPAX_215);
    // Carbon with two atoms of hydrogen. The result is the mean over atoms, one part carbon and
    // two parts hydrogen divided by three, and not the sum for a molecule.
    SetTarget(6, 12);
    target.SetIngredientUsed(1, true);
    target.SetIngredientZ(1, 1);
    target.SetIngredientAtoms(1, 2);
    EXPECT_NEAR(epax.CrossSection(16, 40, EPAX_215), (carbon + 2 * hydrogen) / 3, 1e-9);
    // The same mean must come out when fragment, projectile and target are handed over instead of
    // taken from the settings.
    EXPECT_NEAR(epax.CrossSectionForProjectile(Celement(16, 24), Celement(20, 28), target), (carbon + 2 * hydrogen) / 3, 1e-9);
}

TEST_F(EpaxTest, Mechanisms)
{
    SetBeam(20, 28, 140);
    EPAX epax;
    Options().mechanism = Mechanism::Isol;
    // Without a method the mechanism in the options decides, and for this one the result is a
    // constant 1 that does not depend on a parametrisation.
    EXPECT_EQ(epax.CrossSection(16, 40), 1);
    EXPECT_EQ(epax.CrossSection(16, 40, EPAX_215, false), EpaxTable(EPAX_215, 20, 48, 9).Get(16, 40))
        << "asked for fragmentation whatever the options say";
}
