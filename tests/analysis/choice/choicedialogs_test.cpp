// The small dialogs that ask for the nucleus, block or mode of a scan or plot.

#include "analysis/choice/blockchoicedlg.h"
#include "analysis/choice/cn2reactdlg.h"
#include "analysis/choice/exptimedlg.h"
#include "analysis/choice/scannucleusdlg.h"
#include "analysis/distributions/debugplotdlg.h"

#include "beamline/blocks/block_compound.h"
#include "drive.h"
#include "examplesetup.h"
#include "nucdata/proj.h"
#include "testexperiment.h"

namespace {

// Each test starts from the example setup, whose blocks are found by labels such as W1, T1 and D3.
struct ChoiceDialogs : TestExperiment {
    ChoiceDialogs() { OpenExample(); }
    ScriptedUser user;
    Commands commands;
    Host host{nullptr, user, commands};
};

TEST_F(ChoiceDialogs, ReactionOutlastsCancelWhileItIsListed)
{
    using D = TCN2reactDlg;
    auto& wedge = *static_cast<BLOCK_Compound_CS*>(FindBlockByLabel("W1"));
    wedge.SetProductionTarget(true);
    // The choice is static and outlives both dialogs and tests, so it is reset before use.
    D::reactionChoice = -1;
    D first(host, CurrentNucleus(), "");
    Pick(first, D::Reaction, 8);
    Press(first, D::Cancel);
    // Cancel keeps the choice as well. The stored value is not the number picked: 8 ends as 9.
    EXPECT_EQ(D::reactionChoice, 9);
    EXPECT_EQ(D(host, CurrentNucleus(), "").Text(D::Reaction), "Secondary Target ~1");
    // Once the wedge is no longer a target, the remembered reaction has left the list, and the
    // next dialog falls back to fragmentation and stores 0.
    wedge.SetProductionTarget(false);
    EXPECT_EQ(D(host, CurrentNucleus(), "").Text(D::Reaction), "Projectile Fragmentation");
    EXPECT_EQ(D::reactionChoice, 0);
}

TEST_F(ChoiceDialogs, ReactionFollowsANewOneOfTheSetup)
{
    using D = TCN2reactDlg;
    D first(host, CurrentNucleus(), "");
    Pick(first, D::Reaction, Mechanism::Fragmentation);
    // The choice was made under the old mechanism. A new mechanism in the setup outweighs it, so
    // the next dialog opens on that one.
    Options().mechanism = Mechanism::TwoBody;
    EXPECT_EQ(D(host, CurrentNucleus(), "").Chosen(D::Reaction), Mechanism::TwoBody);
}

TEST_F(ChoiceDialogs, BackgroundOfTheScanBecomesTheArea)
{
    using D = TCNscanDlg;
    BrhoScanSettings settings{.Z1 = 18, .N1 = 22, .Z2 = 14, .N2 = 20};
    NextDialog<D>([](D& dialog) {
        // The second corner can be edited only after Background is pressed, so the order of the
        // presses matters.
        EXPECT_FALSE(dialog.Control(D::SecondCorner)->isEnabled());
        Press(dialog, D::Background);
        NextDialog<TCNSDlg>([](TCNSDlg& corner) {
            // The corner keeps Z = 14, so A = 42 makes N = 28, the value expected in settings.N2.
            Type(corner, D::MassNumber, "42");
            Press(corner, D::Ok);
        });
        Press(dialog, D::SecondCorner);
        Type(dialog, D::Max, "4.5");
        Press(dialog, D::Ok);
    });
    ASSERT_TRUE(ChooseScanDialog(host, settings));
    EXPECT_EQ(settings.brhoMax_Tm, 4.5);
    EXPECT_EQ(settings.N2, 28);
    // Highest and lowest are taken for Z and N separately. The corners (18, 22) and (14, 28) span
    // (14, 22) to (18, 28), neither of which is a corner itself.
    EXPECT_TRUE(Experiment().highest.IsSameNucleus({18, 28}) && Experiment().lowest.IsSameNucleus({14, 22}));
    // The corner dialog works on a nucleus too, but must not leave it behind as the current one.
    EXPECT_TRUE(CurrentNucleus().IsSameNucleus(SettingFragment())) << "not the corner";
}

TEST_F(ChoiceDialogs, SeparatorAndOptimumTarget)
{
    GasPressureScanRange range;
    TCNpresureDlg none(host, CurrentNucleus(), range);
    Press(none, Dialog::Ok);
    // -1 stands for no separator, as the example has none; the index 1 below is the second of the
    // two created next.
    EXPECT_EQ(range.separator, -1);
    for (const char* name : {"first", "second"}) CreateBlock(BlockKind::GasFS, name);
    TCNpresureDlg two(host, CurrentNucleus(), range);
    Pick(two, TCNpresureDlg::Separator, 1);
    Type(two, TCNpresureDlg::Min, "0.5");
    Press(two, Dialog::Ok);
    EXPECT_TRUE(range.separator == 1 && range.min_Torr == 0.5);

    Projectile().energy_MeVu = 345;
    OptimalTargetChoice choice;
    TCNoptimalDlg optimum(host, CurrentNucleus(), "", choice);
    // At this energy the choice is disabled, and it must also come back false. Secondary reactions
    // come back true without a press.
    EXPECT_FALSE(optimum.Control(TCNoptimalDlg::EnergyDependent)->isEnabled());
    Press(optimum, TCNoptimalDlg::ChargeSearch);
    Press(optimum, Dialog::Ok);
    EXPECT_TRUE(choice.secondaryReactions && choice.chargeSearch && !choice.energyDependent);
}

TEST_F(ChoiceDialogs, Blocks)
{
    BLOCK* block = nullptr;
    // Confirms a dialog, after a pick if a list is given, and names the block it leaves. The
    // pointer is shared by all calls, so each dialog starts from the block chosen before it.
    const auto confirm = [&](Dialog&& dialog, int list = 0, int line = 0) {
        if (list) Pick(dialog, list, line);
        Press(dialog, Dialog::Ok);
        return block ? block->GetShortLabel() : "none";
    };
    EXPECT_EQ(confirm(TInputNumberDlg(host, block)), "W1");
    EXPECT_EQ(confirm(TInputAfterMaterialDlg(host, block), MaterialChoiceDlg::Material, 2), "W1");
    // W1 is still the remembered block, but a disabled one is no longer offered and T1 takes its
    // place.
    FindBlockByLabel("W1")->SetEnabled(false);
    EXPECT_EQ(confirm(TInputNumberDlg(host, block)), "T1");

    bool angle = true;
    EXPECT_EQ(confirm(TOptimalPlotDlg(host, block, angle), TOptimalPlotDlg::Keep, 3), "D3");
    EXPECT_EQ(confirm(TOptimalPlotDlg(host, block, angle)), "D3");
    EXPECT_EQ(confirm(TOptimalPlotDlg(host, block, angle), TOptimalPlotDlg::Keep, 0), "none");
    EXPECT_FALSE(angle);
}

TEST_F(ChoiceDialogs, FissionModeOfTheDebugPlot)
{
    using D = TDebugPlotDlg;
    int abscissa = -1;
    bool previous = false;
    Options().mechanism = Mechanism::CoulombFission;
    D dialog(host, abscissa, previous);
    // Ok is refused for this pair and leaves the abscissa untouched. The same dialog is then put
    // right by going back to the first class.
    for (int id : std::initializer_list<int>{D::Abscissa + D::FissionMode, D::Class + 1, D::Ok}) Press(dialog, id);
    EXPECT_EQ(abscissa, -1) << "not with the previous class";
    for (int id : std::initializer_list<int>{D::Class, D::Ok}) Press(dialog, id);
    EXPECT_EQ(abscissa, D::FissionMode);
    Options().mechanism = Mechanism::Fragmentation;
    // Fission mode is remembered but does not suit fragmentation, so the dialog opens on the first
    // abscissa.
    EXPECT_TRUE(D(host, abscissa, previous).IsChecked(D::Abscissa));
}

// 3725 s = 1 x 3600 + 2 x 60 + 5, each part padded to two digits.
TEST_F(ChoiceDialogs, ExpendedTime) { EXPECT_EQ(TExpTimeDlg(host, 3725).Text(TExpTimeDlg::Clock), "01:02:05"); }

}  // namespace
