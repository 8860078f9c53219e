#include "dialogs/optics/magnets/brhodlg.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_d.h"
#include "drive.h"
#include "experiment/experimentstate.h"
#include "platform/paths.h"
#include "scripteduser.h"
#include "windows/blockdialogs/blockoptiondlg.h"

#include <filesystem>
#include <fstream>

namespace {

using D = TBrhoDlg;

struct BrhoDialog : testing::Test {
    BrhoDialog()
    {
        CreateDefaultSetup();
        Blocks().DeleteSpectrometer();
        magnet = static_cast<BLOCK_D*>(CreateBlock(BlockKind::Dipole));
        magnet->SetLength(5);
        magnet->radius_m = 2;
        magnet->angle_deg = 45;
        magnet->SetBrho(1);
        magnet->referenceRow = 0;
        SetDirectories(Paths(), Paths().programDir, folder.path().toStdString() + "/");
        std::filesystem::create_directories(Paths().userDir + "calibrations");
    }
    void Calibrate(const char* text)
    {
        std::ofstream(Paths().userDir + "calibrations/magnet.cal") << text;
        magnet->SetCalibrationFileName("magnet.cal");
    }

    QTemporaryDir folder;
    ScriptedUser user;
    Commands commands;
    Host host{nullptr, user, commands};
    BLOCK_D* magnet;
};

TEST_F(BrhoDialog, OtherCellsFollowTheTypedOne)
{
    D dialog(host, *magnet);
    const struct { const char* what; int press, cell; const char* typed; int read; const char* shown; } cases[] = {
        {"field = rigidity / radius", 0, D::Value, "1", D::Value + 1, "0.5"},
        {"a larger magnet needs less field", 0, D::Radius, "4", D::Value + 1, "0.25"},
        {"letters are refused", 0, D::Value, "2x", D::Value + 1, "0.5"},
        {"rigidity = field x radius", D::Selector + 1, D::Value + 1, "0.6", D::Value, "2.4"},
        {"radius 4 m, 45 degrees", 0, D::Angle, "45", D::Length, "3.1416"},
        {"the other way round is as long", 0, D::Angle, "-45", D::Length, "3.1416"}};
    for (auto& c : cases) {
        SCOPED_TRACE(c.what);
        if (c.press) Press(dialog, c.press);
        Type(dialog, c.cell, c.typed);
        EXPECT_EQ(dialog.Text(c.read), c.shown);
    }
    EXPECT_NEAR(magnet->GetBrho(), 2.4, 1e-12);
}

TEST_F(BrhoDialog, TweakAndInvalidCells)
{
    D dialog(host, *magnet);
    Type(dialog, D::Tweak, "10");
    Press(dialog, D::Plus);
    EXPECT_EQ(dialog.Text(D::Value), "1.1");
    Press(dialog, D::Minus);
    EXPECT_EQ(dialog.Text(D::Value), "0.99");
    EXPECT_NEAR(magnet->GetBrho(), 0.99, 1e-12);

    const struct { int cell; const char* typed; bool good; } cases[] = {
        {D::Tweak, "50", false}, {D::Tweak, "49.9", true}, {D::Tweak, "0", false}, {D::Tweak, "0.001", true},
        {D::Radius, "0.0005", false}, {D::Radius, "0.001", true}};
    for (auto& c : cases) {
        SCOPED_TRACE(c.typed);
        Type(dialog, c.cell, c.typed);
        EXPECT_EQ(dialog.Control(D::WarningPicture)->isHidden(), c.good);
    }
    Type(dialog, D::Radius, "0.0005");
    EXPECT_EQ(magnet->radius_m, 0.001);
    Press(dialog, D::Ok);
    EXPECT_EQ(user.heard.back(), "Error! | Check cells!");
}

TEST_F(BrhoDialog, CancelBringsBackAllOfTheBlock)
{
    D dialog(host, *magnet);
    const OPTICAL_MATRIX matrix = magnet->matrix;
    Type(dialog, D::Radius, "3");
    Type(dialog, D::Angle, "10");
    Type(dialog, D::Value, "7");
    Press(dialog, dialog.IsChecked(D::SectionMode) ? D::ElementModeButton : D::SectionMode);
    EXPECT_NE(user.heard.back().find("-block mode selected!"), std::string::npos);
    Press(dialog, D::Cancel);
    EXPECT_EQ(magnet->radius_m, 2);
    EXPECT_EQ(magnet->angle_deg, 45);
    EXPECT_EQ(magnet->GetBrho(), 1);
    for (int i = 0; i < 6; ++i)
        for (int j = 0; j < 6; ++j) EXPECT_EQ(magnet->matrix(i, j), matrix(i, j));
}

TEST_F(BrhoDialog, ATableShowsSetFieldAndCurrent)
{
    Calibrate("3 4 a magnet\n0 0 0\n10 0.5 0.4\n20 1.0 0.8 saturates\n30 1.4 1.2\n");
    D three(host, *magnet);
    EXPECT_EQ(three.Text(D::Selector + 1), "B read(lu)");
    EXPECT_EQ(three.Text(D::Value + 2), "0.4");    // 0.5 T read
    EXPECT_EQ(three.Text(D::Value + 3), "10");
    Press(three, D::Selector + 3);
    Type(three, D::Value + 3, "20");
    EXPECT_EQ(three.Text(D::Value), "2");          // 1 T x 2 m

    Calibrate("2 2\n0 0\n10 0.5\n");
    D two(host, *magnet);
    EXPECT_EQ(two.Text(D::Selector + 1), "B");
    EXPECT_TRUE(two.Control(D::Value + 2)->isHidden());
    EXPECT_FALSE(two.Control(D::Value + 3)->isHidden());
    EXPECT_EQ(two.Text(D::Value + 3), "20");       // beyond the table along its last line

    Calibrate("3 4\n0 0 0\n10 0.5\n");
    D bad(host, *magnet);
    EXPECT_EQ(user.heard.back(), "Bad format!\nmagnet.cal, line 3: 2 numbers in place of 3 | " + Paths().userDir +
                                     "calibrations/magnet.cal");
    EXPECT_TRUE(bad.Control(D::Value + 3)->isHidden());
}

TEST_F(BrhoDialog, WarnsOfAMagnetLongerThanItsBlock)
{
    const struct { double arc_m; bool warns; } cases[] = {{1.0099, false}, {1.0101, true}};
    for (auto& c : cases) {
        magnet->StoreSEMethod(ElementMode::Section);
        magnet->SetLength(1);
        magnet->angle_deg = c.arc_m / magnet->radius_m * 180 / 3.14159265358979;
        user.heard.clear();
        D dialog(host, *magnet);
        Press(dialog, D::Ok);
        EXPECT_EQ(!user.heard.empty(), c.warns) << c.arc_m;
    }
}

TEST_F(BrhoDialog, NamesAndQuadrupolesOfABlock)
{
    using O = TBlockOptionDlg;
    magnet->StoreSEMethod(ElementMode::Section);
    O dialog(host, *magnet);
    const std::string automatic = dialog.Text(O::BlockName);
    Press(dialog, O::AutomaticName);
    Type(dialog, O::BlockName, "D-first");
    Type(dialog, O::QuadsAfter, "21");
    Press(dialog, O::Ok);
    EXPECT_EQ(user.heard.size(), 1u);
    Type(dialog, O::QuadsAfter, "3");
    Press(dialog, O::Ok);
    EXPECT_EQ(magnet->GetName(), "D-first");
    EXPECT_EQ(magnet->quadsAfter, 3);

    O again(host, *magnet);
    Press(again, O::AutomaticName);
    EXPECT_EQ(magnet->GetName(), automatic);
    Press(again, O::Cancel);
    EXPECT_EQ(magnet->GetName(), "D-first");
}

}    // namespace
