/*
 * Runs plot and file commands by their numbers, answers the dialogs they open and counts the
 * graphs that result. Messages collect in user.heard during a test, so an exact list or count
 * there also proves that the earlier steps were silent.
 */
#include "analysis/chains/commands.h"

#include "analysis/stopping/commands.h"
#include "drive.h"
#include "platform/files.h"
#include "plots/choice/fusionplotdlg.h"
#include "plots/window/graph.h"
#include "savedtext.h"
#include "studies/chains/chainsetup.h"
#include "transport/area.h"

namespace {

struct ChainCommands : ChainPlots {
    ChainCommands()
    {
        BindChainPlots({nullptr, user, commands}, [](bool) { return 1; });
        BindStoppingPlots({nullptr, user, commands}, [](bool) { return 1; }, [] { return "/far/away/run7.kpp"; });
    }

    // How many plots it opened.
    int RunAndClose(int command, std::function<void(Dialog&)> prepare = [](Dialog&) {})
    {
        // Set up before the command, because the dialog is opened and closed while Run is still at
        // work.
        NextDialog<Dialog>([=](Dialog& dialog) {
            prepare(dialog);
            Press(dialog, Dialog::Ok);
        });
        commands.Run(command);
        QWidgetList plots = QApplication::topLevelWidgets();
        // Other top-level windows are left alone. The graphs are deleted so that the next call
        // does not count them again; the list keeps its size after that.
        plots.removeIf([](QWidget* window) { return !dynamic_cast<TGraph*>(window); });
        qDeleteAll(plots);
        return static_cast<int>(plots.size());
    }

    Commands commands;
};

}  // namespace

TEST_F(ChainCommands, EachMechanismHasItsCrossSections)
{
    const struct {
        int mechanism, Z, A;
        double energy_MeVu;
    } cases[] = {{0, 20, 48, 140}, {1, 8, 16, 6}, {2, 8, 16, 6}, {3, 92, 238, 700}, {5, 92, 238, 700}};
    for (const auto& c : cases) {
        Collide(c.mechanism, c.Z, c.A, c.energy_MeVu, 82, 208);
        EXPECT_EQ(RunAndClose(18901), 1) << c.mechanism;
    }
    // The mechanism is still 5 from the last case. The single message also shows that the five
    // plots told the user nothing.
    commands.Run(18905);
    EXPECT_EQ(user.heard, std::vector<std::string>{"No fission reactions! | Warning!"});
    Options().mechanism = Mechanism::TwoBody;
    EXPECT_FALSE(commands.IsAllowed(18901));
}

TEST_F(ChainCommands, AnExcitationFunctionThatCannotBeWrittenIsTold)
{
    Collide(Mechanism::FusionResidue, 8, 16, 6, 70, 174);
    // 8 + 70 protons make Z = 78, and 8 + 104 neutrons make 112, so N = 108 is the residue after
    // the loss of four neutrons.
    SettingFragment().SetBareZN(78, 108);
    const auto withFile = [](Dialog& dialog) {
        Type(dialog, TFusionPlotDlg::EnergyMax, "90");
        Press(dialog, TFusionPlotDlg::CreateFile);
    };
    EXPECT_EQ(RunAndClose(9488, withFile), 1);
    const std::string path = Paths().userDir + "CrossSections/" + Paths().excitationFunctionFile;
    EXPECT_TRUE(ReadWholeFile(path).value_or("").starts_with("! beam: 16O"));
    std::filesystem::remove_all(Paths().userDir + "CrossSections");
    // The plot opens even though its file cannot be written. One message in all means that the
    // first run, which did write, had nothing to tell.
    EXPECT_EQ(RunAndClose(9488, withFile), 1);
    ASSERT_EQ(user.heard.size(), 1u);
    EXPECT_TRUE(user.heard[0].starts_with("Cannot write"));
}

TEST_F(ChainCommands, RangesNeedAMaterialAndGammasAnIsomer)
{
    // Without the wedge there is no material to plot ranges in: a message comes instead of a
    // graph.
    FindBlockOfKind(BlockKind::Wedge, 1)->SetEnabled(false);
    EXPECT_EQ(RunAndClose(18888), 0);
    EXPECT_EQ(user.heard.size(), 1u);

    EXPECT_FALSE(commands.IsAllowed(18887));
    OpenExample();
    SettingFragment().SetBareZN(16, 27);
    TuneForSettingFragment();
    // The command was refused above; it is run only once the fragment has been set, tuned for and
    // calculated.
    CalcArea(SettingFragment(), SettingFragment(), *user.Watch(""));
    user.names = {folder + "/none/run7.gamma"};
    commands.Run(18887);
    EXPECT_TRUE(user.asked.at(0).ends_with("/files/run7.gamma"));
    // The message about ranges is still first in the list, so the last one is looked at.
    EXPECT_TRUE(user.heard.back().starts_with("Cannot write"));
}
