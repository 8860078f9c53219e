/*
 * Checks ranges in matter, the energy left behind a layer and range straggling, mostly by
 * relations that must hold between these functions and less by outside numbers. Energies are in
 * MeV/u and thicknesses in mg/cm2. The stopping formula comes from energyLossMethod in the shared
 * Options(), so a test that compares methods sets it before asking for a range, and the MatterTest
 * fixture puts the defaults back between tests.
 */
#include "nucdata/matter/range.h"

#include <cmath>
#include <vector>

#include "matteroptions.h"
#include "nucdata/compound.h"
#include "nucdata/matter/stopping.h"

using RangeTest = MatterTest;

namespace
{
Compound Mixture(std::initializer_list<std::pair<int, int>> elements, bool gas = false)
{
    Compound material;
    int i = 0;
    for (const auto& [Z, atoms] : elements) {
        material.SetIngredientUsed(i, true);
        material.SetIngredientZ(i, Z);
        // The slot number moves on only in this last call, so the three calls for one element
        // write to the same slot: {{6, 1}, {1, 2}} puts carbon in slot 0 and two hydrogens in slot
        // 1.
        material.SetIngredientAtoms(i++, atoms);
    }
    gas ? material.SetGas() : material.SetSolid();
    return material;
}
}  // namespace

TEST_F(RangeTest, ThereAndBack)
{
    const std::vector<Compound> materials = {Compound(4),
                                             Compound(13),
                                             Compound(79),
                                             Mixture({{6, 1}, {1, 2}}),
                                             Mixture({{18, 9}, {6, 1}, {1, 4}}, true),
                                             Mixture({{36, 1}}, true)};
    for (int method = 0; method < 4; ++method) {
        Options().energyLossMethod = method;
        for (const Compound& material : materials) {
            for (const Celement& ion : {Celement(1, 0), Celement(2, 2), Celement(18, 22), Celement(92, 146)}) {
                SCOPED_TRACE(testing::Message()
                             << ion.GetName() << " in " << material.BuildFormula() << ", method " << method);
                const IonRange range = SelectRangeTable(ion, material);
                double before = 0;
                for (double E = 0.0003; E < 2e5; E *= 1.37) {
                    const double R = range.GetRange(E);
                    // Strictly rising ranges make the way back from range to energy unique. As
                    // before starts at 0, the first range must also be positive.
                    ASSERT_GT(R, before) << E;
                    before = R;
                    EXPECT_EQ(GetRange(ion, E, material), R);
                    EXPECT_NEAR(GetEnergyFromRange(ion, R, material), E, 1e-9 * E);

                    // The layer leaves a range of 0.4 R, whether crossed at once or as 0.3 R
                    // twice. A negative thickness undoes it and gives the initial energy back.
                    const double whole = GetEnergyAfterLayer(ion, E, material, 0.6 * R);
                    const double half = GetEnergyAfterLayer(ion, E, material, 0.3 * R);
                    EXPECT_NEAR(GetEnergyAfterLayer(ion, half, material, 0.3 * R), whole, 1e-9 * E) << E;
                    EXPECT_NEAR(GetEnergyAfterLayer(ion, whole, material, -0.6 * R), E, 1e-9 * E) << E;
                }
            }
        }
    }
}

// A thin layer takes what the stopping power says.
TEST_F(RangeTest, ThinLayer)
{
    const Compound silicon(14);
    const Celement xenon(54, 78);
    for (int method = 0; method < 4; ++method) {
        Options().energyLossMethod = method;
        for (const double E : {0.7, 5., 60., 700., 20000.}) {
            // Over a ten-thousandth of the range the stopping power hardly changes, so loss over
            // thickness can stand for it. The energy is per nucleon but the stopping power is for
            // the whole ion, hence the factor A, 132 for this xenon.
            const double layer = 1e-4 * GetRange(xenon, E, silicon);
            const double loss_MeV = (E - GetEnergyAfterLayer(xenon, E, silicon, layer)) * xenon.GetA();
            EXPECT_NEAR(loss_MeV / (layer * GetStoppingPower(xenon, silicon, E)), 1, 0.01)
                << E << " MeV/u, method " << method;
        }
    }
}

TEST_F(RangeTest, StoppedNeutralAndBackwards)
{
    const Compound aluminium(13);
    const Celement argon(18, 22), neutron(0, 1, -1, false);
    const double range = GetRange(argon, 50, aluminium);
    EXPECT_EQ(GetEnergyAfterLayer(argon, 50, aluminium, 0), 50);
    EXPECT_EQ(GetEnergyAfterLayer(argon, 50, aluminium, 1.001 * range), 0);
    EXPECT_EQ(GetEnergyAfterLayer(neutron, 50, aluminium, 1000), 50);
    EXPECT_EQ(GetRange(argon, 0, aluminium), 0);
    EXPECT_EQ(GetRangeSigned(argon, -50, aluminium), -range);

    // What is missing to get through, as a negative energy.
    const double missing = -GetEnergyAfterLayerSigned(argon, 50, aluminium, range + 7);
    // The thickness exceeds the range by 7 mg/cm2, so the energy returned with a minus sign is the
    // one whose range is 7.
    EXPECT_NEAR(GetRange(argon, missing, aluminium), 7, 0.01);
    // A negative energy going in is a lack already there, which 100 mg/cm2 more make larger: an
    // ion of -before would leave that layer with 50 MeV/u.
    const double before = GetEnergyAfterLayerSigned(argon, -50, aluminium, 100);
    EXPECT_NEAR(GetEnergyAfterLayer(argon, -before, aluminium, 100), 50, 0.01);
    EXPECT_EQ(GetEnergyAfterLayerSigned(argon, -50, aluminium, 0), -50);

    // Tilted by 60 degrees, 50 mg/cm2 become a path of 50 / cos 60 = 100.
    Compound tilted(13, 50, ThicknessUnit::MgCm2);
    tilted.SetAngle(60);
    EXPECT_NEAR(GetEnergyAfterMaterial(argon, 50, tilted), GetEnergyAfterLayer(argon, 50, aluminium, 100), 1e-9);
}

// The result must not depend on which ion or material came first.
TEST_F(RangeTest, TablesBelongToTheirValues)
{
    const Celement light(20, 16), heavy(20, 36);
    Compound natural(20), enriched(20);
    enriched.SetIngredientMass(0, 1.009 * natural.GetIngredientMass(0));
    for (int method = 0; method < 4; ++method) {
        Options().energyLossMethod = method;
        const double lightFirst = GetRange(light, 1, natural), heavySecond = GetRange(heavy, 1, natural);
        // At equal velocity and charge the range goes with the mass, here 56 / 36 = 1.556. A table
        // shared by both isotopes without this factor would give 1.
        EXPECT_NEAR(heavySecond / lightFirst, double(heavy.GetA()) / light.GetA(), 0.002);
        // as many atoms weigh more
        EXPECT_NEAR(GetRange(light, 20, enriched) / GetRange(light, 20, natural), 1.009, 0.0003);
        EXPECT_NEAR(GetRange(light, 1, enriched) / lightFirst, 1.009, 0.0015);
    }
    // Density is no matter for thicknesses in mg/cm2.
    Compound porous = natural;
    porous.SetDensity(0.5);
    EXPECT_EQ(GetRange(light, 20, porous), GetRange(light, 20, natural));

    // New coefficients count at once.
    Options().energyStragglingMethod = 0;
    const double narrow = GetRangeStraggling(light, 50, natural);
    Options().CoefStraggK1 *= 2;
    Options().CoefStraggK2 *= 2;
    // An answer left over from the call with the former coefficients would be narrow again, not
    // twice as much.
    EXPECT_NEAR(GetRangeStraggling(light, 50, natural), 2 * narrow, 1e-6 * narrow);
}

// A table that is in use outlives its place in the memory of the last hundred.
TEST_F(RangeTest, KeptTableStaysValid)
{
    const Compound copper(29), gold(79);
    const Celement tin(50, 70);
    const IonRange kept = SelectRangeTable(tin, copper);
    const double range = kept.GetRange(100);
    // These 101 ions push the table of tin in copper out of the memory. The last check asks for
    // that range afresh and must get the very same number.
    for (int Z = 1; Z <= 101; ++Z) GetRange(Celement(Z, Z), 100, gold);
    EXPECT_EQ(kept.GetRange(100), range);
    EXPECT_EQ(GetRange(tin, 100, copper), range);
}

// Range straggling is about a percent of the range for light ions and falls with the root of their mass: S.P. Ahlen,
// Rev. Mod. Phys. 52 (1980) 121, for protons 1.1 percent in aluminium.
TEST_F(RangeTest, Straggling)
{
    const Compound aluminium(13);
    const Celement proton(1, 0);
    EXPECT_NEAR(GetRangeStraggling(proton, 100, aluminium) / GetRange(proton, 100, aluminium), 0.0115, 0.001);
    EXPECT_EQ(GetRangeStraggling(proton, 0, aluminium), 0);
    const double highest = GetRangeStraggling(proton, 50000, aluminium);
    EXPECT_NEAR(GetRangeStraggling(proton, 50001, aluminium), highest, 0.001 * highest);
}
