/*
 * Covers a layer of material from its thickness to its composition. The layer tests convert
 * thickness and defect between units and change them repeatedly, to show that no conversion loses
 * what was set. The compound tests build mixtures ingredient by ingredient and compare fractions,
 * gas densities and titles with known values. Gas() turns a formula into such a mixture for both
 * density tests, one fed from the data table and one from typed cases.
 */
#include "nucdata/compound.h"

#include "../tools/table.h"
#include "programfiles.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numeric>

TEST(Layer, ThicknessUnits)
{
    Compound silicon(14, 100);
    silicon.SetDensity(2.33);
    // 100 micron is 0.01 cm, and 0.01 * 2.33 g/cm3 = 0.0233 g/cm2 or 23.3 mg/cm2.
    EXPECT_DOUBLE_EQ(silicon.GetThicknessInUnit(ThicknessUnit::MgCm2), 23.3);
    EXPECT_DOUBLE_EQ(silicon.GetThicknessInUnit(ThicknessUnit::Mm), 0.1);
    EXPECT_DOUBLE_EQ(silicon.GetThicknessInUnit(ThicknessUnit::GCm2), 0.0233);
    silicon.SetAngle(60);
    // At 60 degrees the path is longer by 1 / cos 60 = 2, giving 200 micron and 46.6 mg/cm2.
    EXPECT_NEAR(silicon.GetThicknessInUnit(ThicknessUnit::MicronPath), 200, 1e-9);
    EXPECT_NEAR(silicon.GetEntry3(), 46.6, 1e-9);

    silicon.SetThickness(46.6, ThicknessUnit::MgCm2Path);
    // Exact equality is wanted: a thickness given along the path must come back as typed, without
    // rounding from the conversion.
    EXPECT_EQ(silicon.GetEntry3(), 46.6);
    EXPECT_NEAR(silicon.GetThicknessInUnit(ThicknessUnit::Micron), 100, 1e-9);

    silicon.SetAngle(90);    // along the beam: no number may become infinite
    for (int unit = 0; unit < 8; ++unit) EXPECT_TRUE(std::isfinite(silicon.GetThicknessInUnit(unit)));
}

TEST(Layer, EveryUnitGivesTheSameLayer)
{
    Compound layer(29, 25);
    layer.SetAngle(35);
    const Compound first = layer;
    for (int unit = 0; unit < 8; ++unit) {
        // The layer is not reset between units, so conversion errors would add up against the
        // untouched first.
        layer.SetThickness(first.GetThicknessInUnit(unit), unit);
        for (int other = 0; other < 8; ++other) {
            EXPECT_NEAR(layer.GetThicknessInUnit(other) / first.GetThicknessInUnit(other), 1, 1e-12) << unit << other;
        }
    }
}

TEST(Layer, Defect)
{
    struct Case { double thickness, defect; bool inMicron; double micron, percent; };
    // The last two cases are out of range. A defect of 5 micron in a layer of 3 is replaced by 0.1
    // percent, 0.003 micron; 300 percent is replaced by 1 percent, 1 micron of 100.
    const Case cases[] = {{100, 2, false, 2, 2}, {100, 5, true, 5, 5}, {3, 5, true, 0.003, 0.1}, {100, 300, false, 1, 1}};
    for (const Case& c : cases) {
        Ctarget layer(c.thickness);
        layer.SetDefect(c.defect, c.inMicron);
        EXPECT_NEAR(layer.GetDefectInUnit(0), c.micron, 1e-12);
        EXPECT_NEAR(layer.GetLimit(0), c.percent, 1e-12);
    }
}

TEST(Layer, OnlyAGivenDefectIsMostOfAThinFoil)
{
    const auto defectAt = [](Ctarget& layer, double thickness_um) {
        layer.SetThickness(thickness_um, ThicknessUnit::Micron);
        return layer.GetDefectInUnit(ThicknessUnit::Micron);
    };
    Ctarget usual(0);    // 0.5 micron, but no more than 5 percent, whatever thickness it had before
    // Below 10 micron the 5 percent decides, 0.635 * 0.05 = 0.03175; above it the 0.5 micron does,
    // so 11 gives 0.5 and not 0.55. The thickness falls to zero and rises again to show that a
    // reduced defect does not stick.
    for (const auto& [thickness_um, defect_um] : {std::pair{100., 0.5}, {0.635, 0.03175}, {2, 0.1}, {0.4, 0.02}, {0, 0},
                                                  {11, 0.5}})
        EXPECT_NEAR(defectAt(usual, thickness_um), defect_um, 1e-12) << thickness_um;
    usual.SetThickness(0.635, ThicknessUnit::Micron);
    // Switching the unit is only another view. It must not turn the reduced 0.03175 micron into a
    // given defect, which would then stay at 100 micron too.
    for (const bool inMicron : {false, true}) usual.SetDefectInMicrons(inMicron);
    EXPECT_NEAR(defectAt(usual, 100), 0.5, 1e-12) << "after a look at the other unit";

    Ctarget typed(100);
    typed.SetDefect(0.5, true);
    // At 0.3 micron the given 0.5 exceeds the whole foil, yet it must be back once the foil is
    // 0.635 again.
    for (const double thickness_um : {0.635, 0.3, 2.}) defectAt(typed, thickness_um);
    EXPECT_NEAR(defectAt(typed, 0.635), 0.5, 1e-12) << "there and back";

    struct Stored { const char* what; double thickness_um, percent, micron, at2_um; };
    // A stored defect does not say whether it was typed, so its size decides. The first two fit
    // the rule of 0.5 micron or 5 percent and become 0.1 at 2 micron. 78.74 percent of 0.635 is
    // far above 5 percent, so its 0.5 micron is kept, and a zero stays zero.
    for (const Stored& s : {Stored{"the usual one", 100, 0.5, 0.5, 0.1}, {"that of a thin foil", 0.635, 5, 0.03175, 0.1},
                            {"one of most of the foil", 0.635, 78.74, 0.5, 0.5}, {"none", 100, 0, 0, 0}}) {
        Ctarget layer(s.thickness_um);
        layer.SetStoredDefect(s.percent, s.micron, true);
        EXPECT_NEAR(layer.GetDefectInUnit(ThicknessUnit::Micron), s.micron, 1e-12) << s.what;
        EXPECT_NEAR(defectAt(layer, 2), s.at2_um, 1e-12) << s.what;
    }
}

TEST(Compound, PolyethyleneFractions)
{
    Compound material(6, 1);
    material.SetIngredientUsed(1, true);
    material.SetIngredientByName(1, "H");
    material.SetIngredientAtoms(1, 2);
    EXPECT_EQ(material.BuildFormula(), "CH2");
    EXPECT_NEAR(material.GetComponentFraction(1), 2.0 / 3, 1e-12);
    // Two hydrogen atoms weigh 2 * 1.008 of the 14.027 of CH2, which is 0.1437.
    EXPECT_NEAR(material.GetComponentMassFraction(1), 0.1437, 1e-4);    // NIST, polyethylene
    EXPECT_NEAR(material.GetMeanAtomicMass(), 14.027 / 3, 1e-9);
    EXPECT_EQ(material.GetMainSymbol(), "C");

    material.SetIngredientUsed(0, false);
    // The first ingredient cannot be switched off, so a material is never without one.
    EXPECT_TRUE(material.IsIngredientUsed(0));
    material.KeepFirstIngredient();
    // Ingredient 1 is unused by now, and switching on number 2 behind that gap does not make a
    // mixture.
    material.SetIngredientUsed(2, true);
    EXPECT_FALSE(material.IsMixture());
}

// A gas or mixture by its formula, as in the dictionary of materials.
static Compound Gas(const std::string& formula)
{
    Compound gas;
    gas.SetGas();
    int i = 0;
    for (size_t at = 0; at < formula.size(); ++i) {
        const size_t count = formula.find_first_not_of("abcdefghijklmnopqrstuvwxyz", at + 1);
        // The symbol ends at count and its number at end. In "CH4" no digit follows C, so count
        // equals end and the number is 1; H gets 4. At the end of the text count may be npos,
        // which min() brings back to the length.
        const size_t end = std::min(formula.find_first_not_of("0123456789", std::min(count, formula.size())), formula.size());
        gas.SetIngredientUsed(i, true, true);
        gas.SetIngredientByName(i, formula.substr(at, count - at), true);
        gas.SetIngredientAtoms(i, count < end ? std::stoi(formula.substr(count, end - count)) : 1, true);
        at = end;
    }
    return gas;
}

TEST(Compound, EveryGasOfTheDictionaryHasItsDensity)
{
    int gases = 0;
    for (const Row& row : ReadTable(SourceFolder() + "data/compounds.tsv")) {
        if (row.at("state") != "g") continue;
        SCOPED_TRACE(row.at("name"));
        const Compound gas = Gas(row.at("formula"));
        const double listed = *ReadNumber(row.at("density"));
        EXPECT_NEAR(gas.GetDensity() / listed, 1, 0.026) << "the real one is up to 2.5 percent denser than an ideal gas";
        // Twice the absolute temperature and 76 instead of 760 Torr give 0.1 / 2 = 0.05 of the
        // normal density.
        EXPECT_NEAR(gas.CalcGasDensity(2 * 293.15, 76) / gas.GetDensity(), 0.05, 1e-9);
        ++gases;
    }
    // Without this a table with no gas rows would pass, as the loop would check nothing.
    EXPECT_GT(gases, 25);
}

TEST(Compound, DensityOfAMixtureTypedInAnyOrder)
{
    // Volume shares of gases with known molar masses; a mole at 20 C and 1 atm fills 24.055 l.
    struct Case { std::string parts[4]; double molarMass; };
    // The parts hold atom counts only, and the density must follow from the molecules they can
    // form. In the longest one, 200 molecules are 190 C2H2F4, 9 C4H10 and 1 SF6: carbon is 380 +
    // 36 = 416, fluorine 760 + 6 = 766.
    const Case cases[] = {
        {{"Ar9", "C1", "H4"}, 0.9 * 39.948 + 0.1 * 16.043},
        {{"Ar9", "C1", "H4", "Xe1"}, (9 * 39.948 + 16.043 + 131.293) / 11},
        {{"He3", "Ar1"}, (3 * 4.0026 + 39.948) / 4},
        {{"C5", "F4", "H10"}, (88.005 + 58.124) / 2},               // CF4 and isobutane in equal parts
        {{"N4", "O1"}, 0.8 * 28.014 + 0.2 * 31.998},
        {{"C10", "H36", "O2"}, 0.9 * 16.043 + 0.1 * 44.01},         // methane with carbon dioxide
        {{"C416", "H470", "F766", "S1"}, 0.95 * 102.03 + 0.045 * 58.124 + 0.005 * 146.06},    // of resistive plate chambers
        {{"C3", "H6", "O1"}, 58.08},                                // vapour of acetone
        {{"U1", "F6"}, 352.02},
    };
    for (const Case& c : cases) {
        std::vector<std::string> order;
        for (const std::string& part : c.parts)
            if (!part.empty()) order.push_back(part);
        // next_permutation stops after the last order in sequence, so only a sorted start visits
        // them all.
        std::sort(order.begin(), order.end());
        do {
            const std::string formula = std::accumulate(order.begin(), order.end(), std::string());
            // The factor 1000 turns g/cm3 into g/l, the unit of molar mass over molar volume.
            EXPECT_NEAR(1000 * Gas(formula).GetDensity() / (c.molarMass / 24.055), 1, 0.002) << formula;
        } while (std::next_permutation(order.begin(), order.end()));
    }
}

TEST(Compound, AtomsPerMillibarn)
{
    // 1 g/cm2 of carbon: 6.02214e23 / 12.011 atoms/cm2
    EXPECT_NEAR(Compound(6, 1, ThicknessUnit::GCm2).GetAtomsPerMillibarn(), 6.02214e23 / 12.011 * 1e-27, 1e-10);
}

TEST(Compound, Titles)
{
    Compound nitrogen(7, 0);
    nitrogen.SetIngredientAtoms(0, 2);
    EXPECT_EQ(nitrogen.GetTitle(0), " ");
    EXPECT_EQ(nitrogen.GetTitle(-1), "N");
    nitrogen.SetGas();
    nitrogen.SetThickness(12.5, ThicknessUnit::Mm);
    EXPECT_EQ(nitrogen.GetTitle(1), "N2 12.5 mm");
    nitrogen.SetThickness(0.05, ThicknessUnit::MgCm2);
    EXPECT_EQ(nitrogen.GetTitle(3), "N2 (5e-2 mg/cm$2$)");
}

TEST(Compound, SameMaterial)
{
    Compound a(13, 1), b(13, 50);
    EXPECT_TRUE(a.IsSame(b));
    b.SetIngredientMass(0, a.GetIngredientMass(0) * 1.005);
    // Thickness does not count, and the mass may differ a little: half a percent is still the same
    // material, two percent is not.
    EXPECT_TRUE(a.IsSame(b));
    b.SetIngredientMass(0, a.GetIngredientMass(0) * 1.02);
    EXPECT_FALSE(a.IsSame(b));
}
