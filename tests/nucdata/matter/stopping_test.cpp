/*
 * Checks stopping powers against a table of published and independently worked out values, then by
 * what physics demands: the ratio of helium to protons, the sum rule for mixtures, and smooth
 * curves without zeros. ParseMaterial turns the formulas of the table into compounds.
 * PublishedValues adds up the functions for single elements by mass fraction itself, while
 * MethodsAndMixtures checks that GetStoppingPower follows the same rule. The method is either
 * passed as an argument or taken from the shared Options().
 */
#include "nucdata/matter/stopping.h"

#include <cmath>
#include <fstream>
#include <sstream>
#include <vector>

#include "matteroptions.h"

#include "nucdata/compound.h"
#include "nucdata/matter/range.h"
#include "nucdata/matter/relativisticion.h"
#include "nucdata/matter/stoppinglibrary.h"
#include "programfiles.h"

using StoppingTest = MatterTest;

namespace
{
// "C10H8O4": letters and counts.
Compound ParseMaterial(const std::string& formula, bool gas)
{
    Compound material;
    size_t i = 0;
    // The header counts ingredients, while the body moves i past one symbol and its digits:
    // "C10H8O4" gives carbon with 10 atoms, then hydrogen with 8, then oxygen with 4.
    for (int k = 0; i < formula.size(); ++k) {
        std::string symbol(1, formula[i++]);
        // A small letter belongs to the capital before it, so "Co" is one element and "CO" two.
        if (i < formula.size() && std::islower(formula[i])) symbol += formula[i++];
        int atoms = 0;
        while (i < formula.size() && std::isdigit(formula[i])) atoms = 10 * atoms + formula[i++] - '0';
        material.SetIngredientUsed(k, true);
        material.SetIngredientByName(k, symbol);
        // A symbol without a number leaves atoms at 0, which counts as one atom, as in "H".
        material.SetIngredientAtoms(k, std::max(atoms, 1));
    }
    gas ? material.SetGas() : material.SetSolid();
    return material;
}
}  // namespace

// Published stopping powers and ranges, and independently worked out values of each method.
TEST_F(StoppingTest, PublishedValues)
{
    std::ifstream file(SourceFolder() + "tests/nucdata/matter/stopping-reference.tsv");
    int rows = 0;
    for (std::string line; std::getline(file, line);) {
        if (line.empty() || line[0] == '#' || line.starts_with("what")) continue;
        std::vector<std::string> cells;
        std::istringstream row(line);
        for (std::string cell; std::getline(row, cell, '\t');) cells.push_back(cell);
        SCOPED_TRACE(line);
        Celement ion;
        ion.Parse(cells[1]);
        // Columns used: 0 kind of row, 1 ion, 2 its mass, 3 material, 4 "g" for a gas, 5 energy, 6
        // published value, 8 tolerance in percent, and from 10 on the values worked out for the
        // code.
        const double Mp = std::stod(cells[2]), E = std::stod(cells[5]), published = std::stod(cells[6]);
        const double tolerance = std::stod(cells[8]) / 100;
        const bool gas = cells[4] == "g";
        const Compound material = ParseMaterial(cells[3], gas);
        ++rows;

        if (cells[0] == "R") {
            // GetRange takes the mass from the ion, so the isotope is set to the rounded mass of
            // the row: 39.96 with Z = 18 gives 40 - 18 = 22 neutrons.
            ion.Set(ion.GetZ(), std::lround(Mp) - ion.GetZ());
            Options().energyLossMethod = 0;
            // The ranges in the table count from the given energy down to 2.5 MeV/u, not down to
            // rest, so the remainder is taken off.
            const double range = GetRange(ion, E, material) - GetRange(ion, 2.5, material);
            EXPECT_NEAR(range, std::stod(cells[10]), 0.005 * range);
            EXPECT_NEAR(range, published, tolerance * published);
            continue;
        }
        double hubert = 0, ziegler = 0, nuclear = 0, ls = 0, bloch = 0;
        for (int i = 0; i < material.CountIngredients(); ++i) {
            const int Zp = ion.GetZ(), Zt = material.GetIngredientZ(i);
            const double Mt = material.GetIngredientMass(i), share = material.GetComponentMassFraction(i);
            hubert += share * HubertStopping(Zp, Mp, Zt, Mt, E, gas);
            // This function counts per target atom, so its result is divided by the atomic mass to
            // be per mass like the others before the mass fraction weighs it.
            ziegler += share * ZieglerStopping(Zp, E, Zt, gas) * 0.6022 / Mt;
            nuclear += share * NuclearStopping(Zp, Mp, Zt, Mt, E);
            ls += share * dedx(Zp, Zt, Mp, Mt, nullptr, 0.0, 1.0, E, gas, 1);
            bloch += share * dedx(Zp, Zt, Mp, Mt, nullptr, 0.0, 1.0, E, gas, 0);
        }
        const double values[] = {hubert, ziegler, nuclear, ls, bloch};
        // The order of the array must match the columns: hubert is compared with column 10, bloch
        // with column 14.
        for (int i = 0; i < 5; ++i) EXPECT_NEAR(values[i] / std::stod(cells[10 + i]), 1, 0.005) << "column " << 10 + i;
        // The published values leave out the loss to nuclei, which ls includes.
        EXPECT_NEAR(ls - nuclear, published, tolerance * published);
    }
    // If the file could not be opened the loop would never run and the test would pass without
    // having compared anything; the count prevents that.
    EXPECT_EQ(rows, 326);
}

// Fast helium is bare and loses four times as much as protons of its speed. The density effect sets in without a step.
TEST_F(StoppingTest, LightIonsInAllElements)
{
    for (int Zt = 1; Zt <= 100; ++Zt) {
        SCOPED_TRACE(testing::Message() << "Z " << Zt);
        // Odd elements are taken as gases and even ones as solids, whatever they are in nature, so
        // that both cases are run through.
        const auto stopping = [&](int Zp, double E) { return HubertStopping(Zp, 0, Zt, ElementWeights[Zt], E, Zt % 2); };
        EXPECT_NEAR(stopping(2, 2.5) / stopping(1, 2.5), 4, 0.25);
        double before = stopping(1, 60);
        for (double E = 60; E < 49000; E *= 1.001) {
            const double now = stopping(1, 1.001 * E);
            // Energy grows by 0.1 percent a step, and the stopping power may change by no more
            // than 0.25 percent.
            ASSERT_NEAR(now / before, 1, 0.0025) << E << " MeV/u";
            before = now;
        }
    }
}

// J. Lindhard, A.H. Soerensen, Phys. Rev. A 53 (1996) 2443: correction of the stopping number and straggling over that
// of Bohr, worked out independently.
TEST_F(StoppingTest, CloseCollisionsOfHeavyIons)
{
    const struct {
        int Z;
        double E, stopping, straggling;
    } cases[] = {{18, 30, -0.200, 1.012}, {18, 1000, 0.187, 0.697}, {54, 100, -0.219, 1.225}, {54, 10000, 0.728, 0.934},
                 {92, 30, -1.378, 1.288}, {92, 1000, 1.112, 1.856}, {92, 10000, 1.323, 1.800}};
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << "Z " << c.Z << " at " << c.E << " MeV/u");
        // The energy goes in as its natural logarithm, 3.401 for 30 MeV/u. The correction changes
        // sign with energy, so the tolerance is absolute rather than relative.
        EXPECT_NEAR(GetCloseCollisions(c.Z, std::log(c.E)).stopping, c.stopping, 0.003);
        EXPECT_NEAR(GetCloseCollisions(c.Z, std::log(c.E)).straggling, c.straggling, 0.003);
    }
}

TEST_F(StoppingTest, MethodsAndMixtures)
{
    const Celement argon(18, 22), neutron(0, 1, -1, false);
    const Compound polyethylene = ParseMaterial("C1H2", false), carbon(6), hydrogen = ParseMaterial("H", false);
    for (int method = 0; method < 4; ++method) {
        SCOPED_TRACE(method);
        const double mixed = GetStoppingPower(argon, polyethylene, 40, method);
        const double hydrogenShare = 2 * 1.008 / (12.011 + 2 * 1.008);
        // Stopping powers per mg/cm2 add up by mass fraction, not by atoms: hydrogen has two atoms
        // of three here but a share of only 2.016 / 14.027 = 0.144.
        EXPECT_NEAR(mixed,
                    (1 - hydrogenShare) * GetStoppingPower(argon, carbon, 40, method) +
                        hydrogenShare * GetStoppingPower(argon, hydrogen, 40, method),
                    1e-6 * mixed);
        // Set only after the calls above, which therefore had to follow their argument while the
        // option still held another method from the second round on.
        Options().energyLossMethod = method;
        EXPECT_EQ(GetStoppingPower(argon, polyethylene, 40), mixed);
        EXPECT_EQ(GetStoppingPower(neutron, polyethylene, 40), 0);
        EXPECT_EQ(GetStoppingPower(argon, polyethylene, 0), 0);
    }
    // Methods run from 0 to 3. Another number gives 0 and does not fall back on the option, which
    // is still 3 here.
    EXPECT_EQ(GetStoppingPower(argon, carbon, 40, 4), 0);
}

// What the range tables divide by must exist for every ion, element and energy, without a step where formulas meet.
TEST_F(StoppingTest, FiniteAndContinuous)
{
    for (const int Zp : {1, 2, 3, 6, 18, 19, 36, 54, 82, 92, 93, 118, 137, 200}) {
        const double Mp = GetRangeBinMass(Zp);
        // To save time only ions with Z divisible by 3 meet every element; the others take 1, 8,
        // 15 and so on up to 99.
        for (int Zt = 1; Zt <= 100; Zt += Zp % 3 == 0 ? 1 : 7) {
            const double Mt = ElementWeights[Zt];
            double before[6] = {};
            for (double E = 0.001; E <= 50000; E *= 1.01) {
                const int gas = Zt % 2;
                const double values[6] = {HubertStopping(Zp, Mp, Zt, Mt, E, gas),
                                          ZieglerStopping(Zp, E, Zt, gas),
                                          dedx(Zp, Zt, Mp, Mt, nullptr, 0.0, 1.0, E, gas, 1),
                                          dedx(Zp, Zt, Mp, Mt, nullptr, 0.0, 1.0, E, gas, 0),
                                          enlost(Zp, Mp, Zt, Mt, E),
                                          omth(Zp, Mp, Zt, Mt, E)};
                for (int i = 0; i < 6; ++i) {
                    // A step of 1 percent in energy may change a value by less than 6 percent. At
                    // the first energy before is still 0 and there is nothing to compare with.
                    const bool good = values[i] > 0 && std::isfinite(values[i]) &&
                                      (before[i] == 0 || std::fabs(values[i] / before[i] - 1) < 0.06);
                    ASSERT_TRUE(good) << "function " << i << ", Z " << Zp << " in " << Zt << " at " << E
                                      << " MeV/u: " << before[i] << ", then " << values[i];
                    before[i] = values[i];
                }
            }
        }
    }
}
