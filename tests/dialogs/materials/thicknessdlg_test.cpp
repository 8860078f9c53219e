#include "dialogs/materials/thicknessdlg.h"

#include "dialogs/materials/calculators/gasdendlg.h"
#include "dialogs/materials/calculators/thickangledlg.h"
#include "materialdialogs.h"
#include "windows/blockdialogs.h"
#include "windows/choosers/ptdlg.h"

namespace {

using MaterialDialog = MaterialDialogs;
using D = TThicknessDlg;

TEST_F(MaterialDialog, FourCellsShowOneThickness)
{
    Compound layer(13, 5);
    D dialog(host, layer);
    const auto cells = [&] {
        std::string text;
        for (int cell = 0; cell < 4; ++cell)
            text += dialog.Text(D::Thickness + cell) + dialog.Text(D::UnitName + cell) + " ";
        return text;
    };
    Press(dialog, D::LargeUnits);
    Type(dialog, D::Thickness, "1");
    Type(dialog, D::Density, "2");
    EXPECT_EQ(cells(), "1mm 0.2g/cm2 1mm 0.2g/cm2 ");
    Type(dialog, D::Angle, "60");
    Press(dialog, D::SmallUnits);
    EXPECT_EQ(cells(), "1000micron 200mg/cm2 2000micron 400mg/cm2 ");
    EXPECT_EQ(dialog.Text(D::AtomsPerCm2), "8.93e+21");    // 0.4 g / 26.98 g/mol

    Type(dialog, D::Thickness + 1, "7");    // not the input cell
    Press(dialog, D::InputUnit + 3);
    Type(dialog, D::Density, "4");
    EXPECT_EQ(cells(), "500micron 200mg/cm2 1000micron 400mg/cm2 ");
    Press(dialog, D::Ok);
    EXPECT_NEAR(layer.GetEntry3(), 400, 1e-9);
    EXPECT_TRUE(MaterialDialogAccepted());
}

TEST_F(MaterialDialog, ComposesAMaterialAndCancelTakesItBack)
{
    Compound layer(4, 100);
    D dialog(host, layer);
    EXPECT_TRUE(dialog.Control(D::Stoich)->isHidden());
    Through<TPTDlg>(dialog, D::PeriodicTable, [](TPTDlg& table) { Press(table, TPTDlg::FirstElement + 6); });
    Press(dialog, D::Used + 1);
    Type(dialog, D::Symbol + 1, "h");
    Type(dialog, D::Stoich + 1, "4");
    Press(dialog, D::Gas);
    EXPECT_EQ(dialog.Text(D::Title), "CH4");
    EXPECT_EQ(dialog.Text(D::ElementZ + 1), "1");
    EXPECT_NEAR(dialog.Number(D::Density), 0.667e-3, 0.002e-3);    // methane at 20 C
    Type(dialog, D::Mass + 1, "2.014");
    EXPECT_NEAR(layer.GetMolarMass(), 20.067, 0.001);
    dialog.reject();
    EXPECT_TRUE(layer.IsSame(Compound(4, 100)));
    EXPECT_FALSE(MaterialDialogAccepted());
}

TEST_F(MaterialDialog, RefusesWhatCannotBe)
{
    const struct { int cell; const char *typed, *heard; } cases[] = {
        {D::Density, "0", "Check cells! | Error!"},
        {D::Density, "-1", "Check cells! | Error!"},
        {D::Angle, "90", "Check cells! | Error!"},
        {D::Angle, "120", "Check cells! | Error!"},
        {D::Mass, "0", "Check cells! | Error!"},
        {D::Mass, "5.9", "Check cells! | Error!"},    // less than the protons of carbon
        {D::Mass, "351", "Check cells! | Error!"},
        {D::Density, "2260", "Check cells! | Error!"},
        {D::Thickness, "-1", "Check cells! | Error!"},
        {D::Thickness, "1.2.3", "Check cells! | Error!"},
        {D::Thickness, "", "Check cells! | Error!"},
        {D::Symbol, "Qq", "Check cells! | Error!"},
        {D::ElementZ, "101", "Value is not in the range 1 to 100. | Error!"},
        {D::Stoich + 1, "0", "Check Stoich. in Compound! | Error"},
        {D::Stoich + 1, "2x", "Check Stoich. in Compound! | Error"}};
    for (const auto& c : cases) {
        SCOPED_TRACE(std::to_string(c.cell) + " " + c.typed);
        user.heard.clear();
        Compound layer(6, 100);
        layer.SetIngredientUsed(1, true);
        D dialog(host, layer);
        Type(dialog, c.cell, c.typed);
        Press(dialog, D::Ok);
        EXPECT_EQ(LastHeard(), c.heard);
        EXPECT_NE(dialog.result(), QDialog::Accepted);
    }
}

TEST_F(MaterialDialog, ShownDigitsAreNotReadBack)
{
    Compound layer(13, 1.0 / 3, ThicknessUnit::MgCm2);
    layer.SetDensity(2.123456789);
    layer.SetAngle(10.00049);
    const double along = layer.GetEntry3();
    D dialog(host, layer);
    for (int id : {int(D::LargeUnits), D::InputUnit + 2, int(D::Solid), int(D::Ok)}) Press(dialog, id);
    EXPECT_EQ(layer.GetEntry3(), along);
    EXPECT_EQ(layer.GetDensity(), 2.123456789);
}

TEST_F(MaterialDialog, ModesGreyWhatTheyDoNotEdit)
{
    const int controls[] = {D::Thickness, D::InputUnit + 1, D::Angle, D::CalculateAngle, D::Solid, D::LargeUnits};
    const struct { D::Mode mode; std::string enabled; } cases[] = {
        {D::General, "111111"}, {D::MaterialOnly, "000011"}, {D::GasToFill, "000000"}, {D::Detector, "101001"}};
    Options().chargeStatesOn = true;
    for (const auto& c : cases) {
        Compound gas(2, 1, ThicknessUnit::MgCm2);
        gas.SetGas();
        gas.KeepFirstIngredient();
        D dialog(host, gas, "Material", c.mode);
        std::string enabled;
        for (int id : controls) enabled += dialog.Control(id)->isEnabled() ? '1' : '0';
        EXPECT_EQ(enabled, c.enabled);
        EXPECT_EQ(dialog.Control(D::CalculateDensity)->isHidden(), c.mode == D::GasToFill);
        EXPECT_EQ(dialog.IsChecked(D::InputUnit), c.mode == D::Detector);
        EXPECT_TRUE(dialog.Control(D::UseForChargeStates)->isHidden());
        EXPECT_FALSE(dialog.Control(D::Used + 1)->isEnabled() || dialog.Control(D::Dictionary)->isEnabled());
    }
}

TEST_F(MaterialDialog, TiltFromTwoThicknesses)
{
    using A = TThickAngleDlg;
    Compound layer(4, 100);
    D dialog(host, layer);
    Through<A>(dialog, D::CalculateAngle, [](A& angle) {
        Press(angle, A::TypeEffective);
        Type(angle, A::Effective, "99");
        EXPECT_EQ(angle.Text(A::Angle), "error");
        EXPECT_FALSE(angle.Control(A::Ok)->isEnabled());
        Type(angle, A::Effective, "200");
        EXPECT_EQ(angle.Text(A::Angle), "60");
        Press(angle, A::Ok);
    });
    EXPECT_EQ(dialog.Text(D::Angle) + " " + dialog.Text(D::Thickness) + " " + dialog.Text(D::Thickness + 2),
              "60 100 200");
}

TEST_F(MaterialDialog, DensityOfAGas)
{
    using G = TGasDenDlg;
    Compound gas(7);
    gas.SetGas();
    gas.SetIngredientAtoms(0, 2);
    D dialog(host, gas);
    Through<G>(dialog, D::CalculateDensity, [](G& density) {
        Type(density, G::Temperature, "273.15");
        Type(density, G::Pressure, "760");
        EXPECT_EQ(density.Text(G::Density), "1.25");
        Press(density, G::Ok);
    });
    EXPECT_NEAR(gas.GetDensity(), 1.250e-3, 0.001e-3);

    // The cell follows a mixture while it is typed, and the calculator says the same: argon, nine parts of it, with methane.
    Type(dialog, D::ElementZ, "18"), Type(dialog, D::Stoich, "9");
    Press(dialog, D::Used + 1), Type(dialog, D::ElementZ + 1, "6"), Type(dialog, D::Stoich + 1, "1");
    Press(dialog, D::Used + 2), Type(dialog, D::ElementZ + 2, "1"), Type(dialog, D::Stoich + 2, "4");
    EXPECT_NEAR(dialog.Number(D::Density), 0.001561, 1e-6);
    Through<G>(dialog, D::CalculateDensity, [](G& density) {
        Type(density, G::Temperature, "293.15");
        EXPECT_EQ(density.Text(G::Density), "1.56");
        Press(density, G::Cancel);
    });

    // P10, nine parts of argon and one of methane, has 1.56 mg/cm3 at 20 C.
    gas.SetIngredientZ(0, 18), gas.SetIngredientAtoms(0, 9);
    gas.SetIngredientUsed(1, true), gas.SetIngredientZ(1, 6);
    gas.SetIngredientUsed(2, true), gas.SetIngredientZ(2, 1), gas.SetIngredientAtoms(2, 4);
    double temperature = 293.15, pressure = NoValue, density = 0, at760 = 0;
    G fixed(host, gas, temperature, pressure, density, at760);
    D* converter = nullptr;
    commands.On(21479, [&] { (converter = new D(host, gas))->Stay(); });
    NextDialog<G>([&](G&) {
        Press(fixed, G::UnitsConverter);
        EXPECT_EQ(converter->parentWidget(), &fixed);    // only so it takes input beside a modal dialog
        Type(fixed, G::Pressure, "1");
        Press(fixed, G::Ok);
    });
    fixed.exec();
    EXPECT_EQ(pressure, 760);
    EXPECT_NEAR(density, 1.56e-3, 0.005e-3);
}

}  // namespace
