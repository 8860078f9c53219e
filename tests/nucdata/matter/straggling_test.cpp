#include "nucdata/matter/straggling.h"

#include <cmath>

#include "matteroptions.h"
#include "nucdata/compound.h"
#include "nucdata/matter/radiationlength.h"
#include "nucdata/matter/range.h"
#include "nucdata/matter/stoppinglibrary.h"

using StragglingTest = MatterTest;

// Worked out independently.
TEST_F(StragglingTest, CoefficientsOfElements)
{
    const struct {
        int Zp, Mp, Zt;
        double E, energy, angle;
    } cases[] = {{1, 1, 13, 50, 7.988e-5, 1.266e-6},
                 {18, 40, 13, 50, 0.02896, 2.897e-7},
                 {54, 131, 6, 100, 6.43, 3.674e-8},
                 {82, 207, 13, 300, 9.93, 7.683e-9},
                 {92, 238, 79, 10, 1.33, 1.811e-5}};
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << "Z " << c.Zp << " in " << c.Zt);
        EXPECT_NEAR(enlost(c.Zp, c.Mp, c.Zt, ElementWeights[c.Zt], c.E), c.energy, 0.005 * c.energy);
        EXPECT_NEAR(omth(c.Zp, c.Mp, c.Zt, ElementWeights[c.Zt], c.E), c.angle, 0.001 * c.angle);
    }
}

// One element written as two ingredients is still the same material.
TEST_F(StragglingTest, SplitMaterial)
{
    const Compound carbon(6);
    Compound split(6);
    split.SetIngredientUsed(1, true);
    split.SetIngredientZ(1, 6);
    const Celement krypton(36, 48);
    for (int method = 0; method < 3; ++method) {
        SCOPED_TRACE(method);
        const double energy = GetEnergyStraggling(krypton, 60, carbon, 50, method),
                     angle = GetAngularStraggling(krypton, 60, carbon, 50, method);
        EXPECT_NEAR(GetEnergyStraggling(krypton, 60, split, 50, method), energy, 1e-6 * energy);
        EXPECT_NEAR(GetAngularStraggling(krypton, 60, split, 50, method), angle, 1e-6 * angle);
        EXPECT_GT(angle, 0);
    }
}

// Bohr: sigma^2 = 0.157 Z^2 Zt / At t (MeV^2, g/cm2) for fast light ions in thin layers.
TEST_F(StragglingTest, EnergyOfThinAndThickLayers)
{
    const Compound silicon(14);
    const Celement alpha(2, 2);
    const double bohr = std::sqrt(0.157 * 4 * 14 / 28.085 * 0.010) / 4;
    for (int procedure = 0; procedure < 2; ++procedure)
        EXPECT_NEAR(GetEnergyStraggling(alpha, 100, silicon, 10, 1, procedure), bohr, 0.07 * bohr);

    // Both procedures answer the same question.
    const Celement argon(18, 22);
    for (const double E : {30., 100., 600.})
        for (const double part : {0.05, 0.5, 0.9, 0.98}) {    // of the range
            const double layer = part * GetRange(argon, E, silicon);
            const double integrated = GetEnergyStraggling(argon, E, silicon, layer, 1, 0);
            EXPECT_NEAR(GetEnergyStraggling(argon, E, silicon, layer, 1, 1), integrated, 0.01 * integrated) << E << " " << part;
        }
    // Tables and formulas too.
    const double tabulated = GetEnergyStraggling(argon, 50, silicon, 100, 1);
    Options().energyStragglingMethod = 2;
    EXPECT_EQ(GetEnergyStraggling(argon, 50, silicon, 100), 0);
    EXPECT_NEAR(GetEnergyStraggling(argon, 50, silicon, 100, 1), tabulated, 0.001 * tabulated);
    EXPECT_NEAR(GetEnergyStraggling(argon, 50, silicon, 100, 1, 0), tabulated, 0.001 * tabulated)
        << "the method asked for counts, not that of the range tables";
}

// An ion at the Bohr velocity has 24.8 keV/u; the electrons of aluminium are 13^(2/3) times as fast.
TEST_F(StragglingTest, EnergiesAtBohrVelocities)
{
    EXPECT_NEAR(EnergyAtBohrRatio(20, 25, 0), 0.0248, 1e-4);
    EXPECT_NEAR(EnergyAtBohrScale(13, 2 / 3.), 0.0248 * 30.57, 2e-3);
}

TEST_F(StragglingTest, OwnFormulaStopsWhereItWouldGrowAgain)
{
    EXPECT_EQ(StragglingOwnFormula(18, 14, 28.085, 0.001), 0);
    EXPECT_EQ(StragglingOwnFormula(18, 14, 28.085, 0.004), 0);
    // (18 sqrt(0.001 14 / 28.085) (0.217 ln 50 + 1.12) / 2.355)^2
    EXPECT_NEAR(StragglingOwnFormula(18, 14, 28.085, 50), 0.11293, 0.0002);
}

TEST_F(StragglingTest, Angles)
{
    EXPECT_NEAR(AngularStragglingAnne(18, 39.95, 13, 26.98, 50, 40), 2.7905, 1e-3);    // p v / 2 = 39.18 MeV/u

    const Compound aluminium(13);
    const Celement argon(18, 22);
    // The three formulas describe the same scattering.
    const double moliere = GetAngularStraggling(argon, 100, aluminium, 100, 1);
    EXPECT_NEAR(GetAngularStraggling(argon, 100, aluminium, 100, 0), moliere, 0.25 * moliere);
    EXPECT_NEAR(GetAngularStraggling(argon, 100, aluminium, 100, 2), moliere, 0.25 * moliere);
    EXPECT_EQ(GetAngularStraggling(argon, 100, aluminium, 100, 3), 0);
    // All small angles fall as 1 / (p v).
    const auto fall = [&](int method) {
        return GetAngularStraggling(argon, 1000, aluminium, 100, method) / GetAngularStraggling(argon, 30, aluminium, 100, method);
    };
    EXPECT_NEAR(fall(0) / fall(2), 1, 0.005);
    // A stopped ion scatters over its range only, and never by more than 10 degrees.
    const double range = GetRange(argon, 1, aluminium);
    EXPECT_EQ(GetAngularStraggling(argon, 1, aluminium, 5 * range), GetAngularStraggling(argon, 1, aluminium, range));
    EXPECT_LE(GetAngularStraggling(Celement(92, 146), 0.01, Compound(79), 1000), 174);

    EXPECT_NEAR(RadiationLength(aluminium, 0), 24010, 100);   // Particle Data Group: 24.01 g/cm2
    EXPECT_NEAR(RadiationLength(Compound(82), 0), 6370, 30);  // 6.37
    EXPECT_NEAR(RadiationLength(Compound(82), 1), 6370, 130);
}

TEST_F(StragglingTest, LateralSpread)
{
    const Compound aluminium(13);
    const Celement argon(18, 22);
    const double range = GetRange(argon, 50, aluminium);
    EXPECT_EQ(GetLateralStraggling(argon, 50, aluminium, 0), 0);
    EXPECT_GT(GetLateralStraggling(argon, 50, aluminium, range / 2), 0);
    EXPECT_GT(GetLateralStraggling(argon, 50, aluminium, range), GetLateralStraggling(argon, 50, aluminium, range / 2));
    EXPECT_EQ(GetLateralStraggling(argon, 50, aluminium, 1e20), GetLateralStraggling(argon, 50, aluminium, 2 * range));
    // Half the density, twice the way.
    Compound porous = aluminium;
    porous.SetDensity(aluminium.GetDensity() / 2);
    EXPECT_NEAR(GetLateralStraggling(argon, 50, porous, range), 2 * GetLateralStraggling(argon, 50, aluminium, range),
                1e-9);

    // A thin layer: the angle behind it times a way of 1/sqrt(3) of the thickness.
    const double angle = GetAngularStraggling(argon, 50, aluminium, 1, 1) / 1000, thickness_mm = 0.01 / 2.699;
    EXPECT_NEAR(GetLateralStraggling(argon, 50, aluminium, 1, 1), angle * thickness_mm / std::sqrt(3.),
                0.01 * angle * thickness_mm);
    // B. Gottschalk et al., Nucl. Instrum. Methods B74 (1993) 467: protons that stop in water have spread by 2 percent
    // of their range of 7.72 cm.
    Compound water(1);
    water.SetIngredientAtoms(0, 2);
    water.SetIngredientUsed(1, true);
    water.SetIngredientZ(1, 8);
    water.SetSolid();
    water.SetDensity(1);
    for (int method = 0; method < 3; ++method)
        EXPECT_NEAR(GetLateralStraggling(Celement(1, 0), 100, water, 1e20, method), 1.6, 0.2) << method;
}
