#include "windows/blockdialogs/accdlg.h"

#include "beamline/blocks/block_optic.h"
#include "beamline/optics/lineoptics.h"
#include "drive.h"
#include "experiment/experimentstate.h"
#include "scripteduser.h"
#include "windows/blockdialogs.h"

#include <gmock/gmock.h>

using D = TAccDlg;

struct Acceptances : testing::Test {
    Acceptances()
    {
        CreateDefaultSetup();
        RecalculateOptics();
        block = FindFirstTuned();
        block->planes[0].slits.Init(-20, 20, true);
        block->planes[1].slits.Init(-10, 15, true);
    }
    ScriptedUser user;
    Commands commands;
    Host host{nullptr, user, commands};
    BLOCK_Optic* block;
};

TEST_F(Acceptances, SlitsFollowTheirControlsAtOnceAndComeBackOnCancel)
{
    const SlitLimits& x = block->planes[0].slits;
    D dialog(host, *block);
    static_cast<QSlider*>(dialog.Control(D::RightSlider))->setValue(5);
    EXPECT_EQ(x.GetRight(), 5);
    EXPECT_EQ(x.GetLeft(), -20);
    EXPECT_EQ(dialog.Text(D::RightSlit), "R slit: 5");

    Press(dialog, D::XTogether);    // the opening of 25 mm stays, now about the axis
    EXPECT_EQ(x.GetLeft(), -12.5);
    EXPECT_FALSE(dialog.Control(D::LeftSlit)->isEnabled());
    static_cast<QSlider*>(dialog.Control(D::RightSlider))->setValue(8);
    EXPECT_EQ(x.GetLeft(), -8);
    EXPECT_EQ(dialog.Number(D::LeftSlider), -8);

    Press(dialog, D::Cancel);
    EXPECT_EQ(x.GetLeft(), -20);
    EXPECT_EQ(x.GetRight(), 20);
    EXPECT_FALSE(x.IsSymmetric());
}

TEST_F(Acceptances, ATypedPositionStaysInsideTheAperture)
{
    const struct { const char* what; int button; const char* typed; const char* said; double left, right, leftBound; } cases[] = {
        {"right slit", D::RightSlit, "12.5", "", -20, 12.5, -50},
        {"beyond the aperture", D::RightSlit, "51", "Check the input value!\nShould be: \"Value\" <= 50 | \"KOVA++\" -  Attention!", -20, 12.5, -50},
        {"left of the aperture", D::LeftSlit, "-50.1", "Check the input value!\nShould be: \"Value\" >= -50 | \"KOVA++\" -  Attention!", -20, 12.5, -50},
        {"a narrower aperture takes the slit along", D::LeftLimit, "-15", "", -15, 12.5, -15},
    };
    D dialog(host, *block);
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        user.heard.clear();
        NextDialog<TAccLimitDlg>([&](TAccLimitDlg& asked) {
            Type(asked, TAccLimitDlg::Value, c.typed);
            Press(asked, TAccLimitDlg::Ok);
        });
        Press(dialog, c.button);
        EXPECT_EQ(user.heard.empty() ? "" : user.heard.back(), c.said);
        const SlitLimits& x = block->planes[0].slits;
        EXPECT_EQ(x.GetLeft(), c.left);
        EXPECT_EQ(x.GetRight(), c.right);
        EXPECT_EQ(x.GetLeftBound(), c.leftBound);
    }
}

TEST_F(Acceptances, ShowsWhatMomentaAndAnglesPass)
{
    block->cumulative(0, 5) = -20;    // mm/%
    block->cumulative(1, 5) = 4;      // mrad/%
    block->cumulative(2, 5) = 0;
    D dialog(host, *block);
    EXPECT_EQ(dialog.Text(D::XMomentum), "2");      // 40 mm at 20 mm/%
    EXPECT_EQ(dialog.Text(D::YMomentum), "100");    // no dispersion, no limit

    for (int id : {D::AngleXUse, D::AngleYUse})
        if (!dialog.IsChecked(id)) Press(dialog, id);
    Type(dialog, D::AngleX, "10");
    Type(dialog, D::AngleY, "20");
    EXPECT_EQ(dialog.Text(D::AngleXMomentum), "5");
    Press(dialog, D::AngleRectangle);
    EXPECT_EQ(dialog.Text(D::SolidAngle), "0.8");     // 20 x 40 mrad
    Press(dialog, D::AngleEllipse);
    EXPECT_EQ(dialog.Text(D::SolidAngle), "0.63");    // pi x 10 x 20 mrad

    NextDialog<TAngleDM_Dlg>([](TAngleDM_Dlg& converter) {
        EXPECT_EQ(converter.Text(TAngleDM_Dlg::XDegrees), "0.573");
        Type(converter, TAngleDM_Dlg::YDegrees, "1");
        Press(converter, TAngleDM_Dlg::Ok);
    });
    Press(dialog, D::Units);
    EXPECT_EQ(dialog.Text(D::AngleY), "17.45");
    Press(dialog, D::Ok);
    EXPECT_EQ(block->acceptanceShape, 1);
    EXPECT_NEAR(block->planes[1].angularAcceptance_mrad, 17.4533, 1e-4);
    EXPECT_TRUE(block->planes[1].useAngularAcceptance);
}

TEST_F(Acceptances, AnEllipseNeedsBothPlanes)
{
    D dialog(host, *block);
    Press(dialog, D::SlitEllipse);
    Press(dialog, D::YUse);
    Press(dialog, D::Ok);
    EXPECT_THAT(user.heard, testing::ElementsAre(testing::EndsWith("Check settings! | frame: Slits")));
    EXPECT_EQ(block->slitShape, 0);
    Press(dialog, D::XUse);
    Press(dialog, D::Ok);
    EXPECT_EQ(dialog.result(), QDialog::Accepted);
    EXPECT_EQ(block->slitShape, 1);
    EXPECT_FALSE(block->planes[0].slits.IsUsed());
}

TEST_F(Acceptances, LayersHaveSlitsOnly)
{
    BLOCK* detector = CreateBlock(BlockKind::Material);
    detector->planes[0].useAngularAcceptance = true;
    D dialog(host, *detector);
    EXPECT_FALSE(dialog.Has(D::AngleX) || dialog.Has(D::ApertureXUse));
    EXPECT_FALSE(detector->planes[0].useAngularAcceptance);

    BLOCK* wedge = CreateBlock(BlockKind::Wedge);
    EXPECT_FALSE(EditSlits(host, *wedge));    // nothing opens, or the test would wait forever
}
