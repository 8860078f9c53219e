#include "nucdata/compound.h"

#include <gtest/gtest.h>

#include <cmath>

TEST(Layer, ThicknessUnits)
{
    Compound silicon(14, 100);
    silicon.SetDensity(2.33);
    EXPECT_DOUBLE_EQ(silicon.GetThicknessInUnit(ThicknessUnit::MgCm2), 23.3);
    EXPECT_DOUBLE_EQ(silicon.GetThicknessInUnit(ThicknessUnit::Mm), 0.1);
    EXPECT_DOUBLE_EQ(silicon.GetThicknessInUnit(ThicknessUnit::GCm2), 0.0233);
    silicon.SetAngle(60);
    EXPECT_NEAR(silicon.GetThicknessInUnit(ThicknessUnit::MicronPath), 200, 1e-9);
    EXPECT_NEAR(silicon.GetEntry3(), 46.6, 1e-9);

    silicon.SetThickness(46.6, ThicknessUnit::MgCm2Path);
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
        layer.SetThickness(first.GetThicknessInUnit(unit), unit);
        for (int other = 0; other < 8; ++other) {
            EXPECT_NEAR(layer.GetThicknessInUnit(other) / first.GetThicknessInUnit(other), 1, 1e-12) << unit << other;
        }
    }
}

TEST(Layer, Defect)
{
    struct Case { double thickness, defect; bool inMicron; double micron, percent; };
    const Case cases[] = {{100, 2, false, 2, 2}, {100, 5, true, 5, 5}, {3, 5, true, 0.003, 0.1}, {100, 300, false, 1, 1}};
    for (const Case& c : cases) {
        Ctarget layer(c.thickness);
        layer.SetDefect(c.defect, c.inMicron);
        EXPECT_NEAR(layer.GetDefectInUnit(0), c.micron, 1e-12);
        EXPECT_NEAR(layer.GetLimit(0), c.percent, 1e-12);
    }
    Ctarget added(0);    // a new detector takes the 0.5 micron of the options once it has a thickness
    added.SetThickness(100, ThicknessUnit::Micron);
    EXPECT_NEAR(added.GetDefectInUnit(0), 0.5, 1e-12);
}

TEST(Compound, PolyethyleneFractions)
{
    Compound material(6, 1);
    material.SetIngredientUsed(1, true);
    material.SetIngredientByName(1, "H");
    material.SetIngredientAtoms(1, 2);
    EXPECT_EQ(material.BuildFormula(), "CH2");
    EXPECT_NEAR(material.GetComponentFraction(1), 2.0 / 3, 1e-12);
    EXPECT_NEAR(material.GetComponentMassFraction(1), 0.1437, 1e-4);    // NIST, polyethylene
    EXPECT_NEAR(material.GetMeanAtomicMass(), 14.027 / 3, 1e-9);
    EXPECT_EQ(material.GetMainSymbol(), "C");

    material.SetIngredientUsed(0, false);
    EXPECT_TRUE(material.IsIngredientUsed(0));
    material.KeepFirstIngredient();
    material.SetIngredientUsed(2, true);
    EXPECT_FALSE(material.IsMixture());
}

TEST(Compound, GasDensity)
{
    const auto gas = [](std::initializer_list<std::pair<int, int>> elements, double density) {
        Compound material;
        material.SetGas();
        int i = 0;
        for (const auto& [Z, atoms] : elements) {
            material.SetIngredientUsed(i, true);
            material.SetIngredientZ(i, Z);
            material.SetIngredientAtoms(i++, atoms);
        }
        material.SetDensity(density);
        material.UpdateDensity();
        return material.GetDensity();
    };
    EXPECT_NEAR(gas({{7, 2}}, 1), 0.0011652, 1e-6);            // nitrogen, 20 C and 1 atm (NIST)
    EXPECT_NEAR(gas({{6, 1}, {8, 2}}, 1), 0.00184, 2e-5);      // carbon dioxide
    EXPECT_EQ(gas({{18, 9}, {6, 1}, {1, 4}}, 0.001563), 0.001563);    // P10 keeps the density given
    EXPECT_NEAR(gas({{18, 9}, {6, 1}, {1, 4}}, 1.3), 0.001563, 3e-6);    // unless it is that of a liquid
    EXPECT_NEAR(gas({{18, 7}, {6, 3}, {8, 6}}, 1.3), 0.001716, 5e-6);    // Ar 70 CO2 30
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
    EXPECT_TRUE(a.IsSame(b));
    b.SetIngredientMass(0, a.GetIngredientMass(0) * 1.02);
    EXPECT_FALSE(a.IsSame(b));
}
