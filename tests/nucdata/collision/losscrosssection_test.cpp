/*
 * Compares calculated reaction cross sections and gamma detector efficiencies with measured or
 * hand-worked numbers. The cross sections are first computed for pairs of nuclei, then for a
 * projectile in a material, where the atoms of a compound are averaged. Wide tolerances apply to
 * measurements, tight ones to relations that must hold exactly.
 */
#include "nucdata/collision/losscrosssection.h"

#include <gtest/gtest.h>

#include "nucdata/compound.h"
#include "nucdata/decay/gammadetector.h"
#include "platform/options.h"

// Measured: Kox et al., Phys. Rev. C 35 (1987) 1678. The formula is good to some percent.
TEST(LossCrossSection, CarbonOnCarbon)
{
    EXPECT_NEAR(TotalReactionCrossSection(6, 12, 6, 12, 83), 965, 50);
    EXPECT_NEAR(TotalReactionCrossSection(6, 12, 6, 12, 870), 939, 70);
    EXPECT_EQ(TotalReactionCrossSection(18, 40, 82, 208, 1), 0) << "below the Coulomb barrier";
}

// Protons of 220 to 570 MeV: Renberg et al., Nucl. Phys. A183 (1972) 81. Nuclei on hydrogen are the same collision.
TEST(LossCrossSection, ProtonsAndHydrogen)
{
    struct Case { int z, a; double measured_mb; };
    for (const Case& c : {Case{4, 9, 205}, Case{6, 12, 225}, Case{29, 63, 760}, Case{82, 208, 1700}}) {
        const double value = TotalReactionCrossSection(1, 1, c.z, c.a, 500);
        EXPECT_NEAR(value / c.measured_mb, 1, 0.25) << "Z " << c.z;
        // Swapping projectile and target must change nothing. The material version takes Z and N,
        // hence c.a - c.z.
        EXPECT_NEAR(TotalReactionCrossSection(c.z, c.a, 1, 1, 500), value, 1e-9) << "Z " << c.z;
        EXPECT_NEAR(FusionCrossSectionOnMaterial(Celement(c.z, c.a - c.z), Compound(1, 100, 3), 500), value, 1e-9) << c.z;
    }
}

TEST(LossCrossSection, InMatter)
{
    const Compound beryllium(4, 100, 3);
    const Celement argon(18, 22);
    EXPECT_NEAR(FusionCrossSectionOnMaterial(argon, beryllium, 200), 1480, 15) << "transparent, no geometrical limit";
    EXPECT_EQ(FusionCrossSectionOnMaterial(Celement(0, 0, -1, false), beryllium, 200), 0);
    for (double energy = 0.1; energy < 2000; energy *= 1.3) {
        const double neutron = FusionCrossSectionOnMaterial(Celement(0, 1, -1, false), beryllium, energy);
        // NaN fails both comparisons, so the scan also catches an undefined result anywhere
        // between 0.1 and 2000.
        EXPECT_TRUE(neutron >= 0 && neutron < 3000) << energy << ": " << neutron;
        const double loss = FusionCrossSectionOnMaterial(argon, beryllium, energy);
        EXPECT_TRUE(loss >= 0 && loss < 3000) << energy << ": " << loss;
    }
    Compound water(1, 100, 3);
    water.SetIngredientAtoms(0, 2);
    water.SetIngredientUsed(1, true);
    water.SetIngredientZ(1, 8);
    const double hydrogen = FusionCrossSectionOnMaterial(argon, Compound(1, 1, 3), 200);
    const double oxygen = FusionCrossSectionOnMaterial(argon, Compound(8, 1, 3), 200);
    // The mean is taken per atom, not per molecule: two hydrogen and one oxygen, divided by 3.
    EXPECT_NEAR(FusionCrossSectionOnMaterial(argon, water, 200), (2 * hydrogen + oxygen) / 3, 1e-6);
}

TEST(GammaDetector, Efficiency)
{
    GammaDetector detector;
    EXPECT_NEAR(GammaDetectorEfficiency(detector, 1330), 0.939, 0.001);
    EXPECT_EQ(GammaDetectorEfficiency(detector, 99), 0) << "below the threshold";
    detector.UseEnergy = 0;
    EXPECT_EQ(GammaDetectorEfficiency(detector, 1330), 100);

    // 38.81 cm2 at 20.4 cm; each of the three follows from the other two.
    detector.UseGeom = 1;
    // The share is in percent of the full sphere. A disc of 38.81 cm2 has a radius of 3.51 cm, and
    // (1 - 20.4 / 20.70) / 2 is about 0.725 percent.
    const double share = SolidAngle(detector);
    EXPECT_NEAR(share, 0.725, 0.01);
    EXPECT_NEAR(GammaDetectorEfficiency(detector, 1330), share, 1e-9);
    // The mode picks the quantity to be recomputed, 0 the area and 1 the distance. That one is
    // spoiled with 1, and SolidAngle must restore it in place from the solid angle stored by the
    // earlier call.
    for (const int mode : {0, 1}) {
        GammaDetector other = detector;
        other.mode = mode;
        (mode == 0 ? other.area : other.distance) = 1;
        SolidAngle(other);
        EXPECT_NEAR(other.area, 38.81, 1e-6);
        EXPECT_NEAR(other.distance, 20.4, 1e-6);
    }
}
