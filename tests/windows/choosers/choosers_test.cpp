#include "windows/choosers/compounddlg.h"
#include "windows/choosers/ptdlg.h"

#include "drive.h"
#include "nucdata/compound.h"
#include "platform/files.h"
#include "scripteduser.h"
#include "testexperiment.h"

namespace {

struct Choosers : TestExperiment {
    ScriptedUser user;
    Commands commands;
    Host host{nullptr, user, commands};
};

TEST_F(Choosers, ClickOnAnElement)
{
    TPTDlg dialog(host);
    Press(dialog, TPTDlg::FirstElement + 92);
    EXPECT_EQ(dialog.result(), QDialog::Accepted);
    EXPECT_EQ(dialog.ChosenElementZ(), 92);

    TPTDlg again(host);
    Press(again, TPTDlg::FirstElement + 6);
    Press(again, TPTDlg::Cancel);
    EXPECT_EQ(again.ChosenElementZ(), 0);
    EXPECT_TRUE(again.Has(TPTDlg::FirstElement + 100));
    EXPECT_FALSE(again.Has(TPTDlg::FirstElement + 101));
}

TEST_F(Choosers, FormulasBecomeMaterials)
{
    const struct { const char* what; CommonMaterial common; bool gas; const char* formula; } cases[] = {
        {"three elements", {"Mylar", "C10H8O4", 1.39}, false, "C10H8O4"},
        {"carbon dioxide is no cobalt", {"", "CO2", 0.001842}, true, "CO2"},
        {"cobalt", {"", "Co2", 8.9}, false, "Co"},
        {"blanks between", {"", "Na 1 I 1", 3.667}, false, "NaI"},
        {"more than the columns of a list show", {"", "Mo10C10Hf10Ni10Fe10", 5}, false, "Mo10C10Hf10Ni10Fe10"},
        {"five elements of six", {"", "C1H2N3O4Si5Fe6", 1}, false, "CH2N3O4Si5"}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Compound material(82, 12.5, ThicknessUnit::MgCm2);
        material.SetIngredientUsed(3, true);
        ASSERT_TRUE(SetCommonMaterial(material, c.common, c.gas));
        EXPECT_EQ(material.BuildFormula(), c.formula);
        EXPECT_DOUBLE_EQ(material.GetDensity(), c.common.density_gcm3);
        EXPECT_EQ(material.IsGas(), c.gas);
        EXPECT_DOUBLE_EQ(material.GetThickness(), 12.5);
    }
    Compound lead(82);
    for (const char* wrong : {"Xx2O1", "", "h2o"}) {
        EXPECT_FALSE(SetCommonMaterial(lead, {"", wrong, 1}, true)) << wrong;
        EXPECT_EQ(lead.BuildFormula(), "Pb");
        EXPECT_TRUE(lead.IsSolid());
    }
}

TEST_F(Choosers, MaterialOfTheList)
{
    using D = TCompoundDlg;
    Compound material(82);
    D dialog(host, material);
    auto* gases = static_cast<QComboBox*>(dialog.Control(D::FirstList + 3));
    const int methane = gases->findText("Methane", Qt::MatchStartsWith);
    ASSERT_GE(methane, 0);
    Pick(dialog, D::FirstList + 3, methane);
    Press(dialog, D::FirstInput + 3);
    EXPECT_EQ(dialog.result(), QDialog::Accepted);
    EXPECT_EQ(material.BuildFormula(), "CH4");
    EXPECT_TRUE(material.IsGas());
    EXPECT_NEAR(material.GetDensity(), 0.000667, 0.00001);    // 16.04 g in 24.06 litres at 20 C and 1 atm
}

TEST_F(Choosers, OwnListOfMaterials)
{
    Paths().programBinDir = folder + "/bin";
    WriteWholeFile(folder + "/bin/compound.dat", "ignored,H1,1\n*\nNo density,C1\n*\nMylar,C10H8O4,1.39\n*\n*\n*\nfifth,H1,1\n"
                                                 "*\nlast,H2O1,1");
    MaterialGroups groups = *ReadCommonMaterials(folder + "/bin/compound.dat");
    EXPECT_TRUE(groups[0].empty());
    ASSERT_EQ(groups[1].size(), 1u);
    EXPECT_EQ(groups[1][0].formula, "C10H8O4");
    WriteWholeFile(folder + "/bin/compound.dat", "*\nWater,H2O1,1");
    EXPECT_EQ(ReadCommonMaterials(folder + "/bin/compound.dat")->front().size(), 1u);    // no line feed at its end

    std::filesystem::remove(folder + "/bin/compound.dat");
    Compound material(82);
    EXPECT_EQ(TCompoundDlg(host, material).exec(), QDialog::Rejected);
    EXPECT_EQ(user.heard.back(), folder + "/bin/compound.dat | Can't open file!");
}

}    // namespace
