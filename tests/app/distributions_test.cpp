// The plots of distributions and of ions in matter, through the menu.

#include "analysis/choice/exptimedlg.h"
#include "analysis/matter/ionmaterialdlg.h"
#include "app/frame.h"
#include "app/mainwindow.h"
#include "app/menu.h"
#include "app/recentfiles.h"
#include "beamline/block.h"
#include "platform/files.h"
#include "plots/window/graph.h"
#include "transport/area.h"
#include "transport/registry.h"

#include "drive.h"
#include "examplesetup.h"
#include "savedtext.h"
#include "testexperiment.h"

namespace {

struct PlotMenu : TestExperiment {
    // The area is calculated here, after the refresh, so that the plots find calculated nuclei
    // from the first command on.
    PlotMenu()
    {
        OpenExample();
        recent.SetSettingsFile(folder + "/kovapp.ini");
        auto* window = new TMainWindow(frame, user, commands, recent);
        frame.setCentralWidget(window);
        window->RefreshAll();
        RunMonitorThatNeverStops monitor;
        CalcArea({17, 26}, {16, 26}, monitor);
    }
    // What the command opens, after this button in its dialog if it has one.
    std::vector<Plot> Run(int command, int button = 0)
    {
        if (button) NextDialog<Dialog>([=](Dialog& dialog) { Press(dialog, button); });
        commands.Run(command);
        std::vector<Plot> plots;
        QList<TGraph*> graphs;
        for (QWidget* window : QApplication::topLevelWidgets())
            if (auto* graph = dynamic_cast<TGraph*>(window)) graphs << graph, plots.push_back(graph->GetPlot());
        qDeleteAll(graphs);
        return plots;
    }
    // Sorts the nuclei before the text is made, so that two texts differ by their content and not
    // by the order in which nuclei were calculated.
    static std::string SortedText()
    {
        SortCalculatedNuclei();
        return SavedText();
    }

    ScriptedUser user;
    Commands commands;
    TMyRecentFiles recent;
    TFrame frame{user, commands};
};

// A command number is made of the group and the place of the block in the line: group 3 and block
// 2 give BlockCommand + 3 * BlockCommandsPerGroup + 2. Group 9 differs from the others: it starts
// at block 1, asks in a dialog first and opens two windows.
TEST_F(PlotMenu, EveryEntryOfTheBlockMenusShowsCurves)
{
    const std::string before = SortedText();
    // Cleared here so that the last check notices a plot that marks the experiment as modified.
    Experiment().isModified = false;
    for (int group = 0; group < MonteCarloGroup; ++group) {
        const bool debug = group == 9;
        for (int place = debug; place < CountBlocks(); ++place) {
            const std::vector<Plot> plots =
                Run(BlockCommand + group * BlockCommandsPerGroup + place, debug ? Dialog::Ok : 0);
            ASSERT_EQ(plots.size(), debug ? 2u : 1u) << group << ", " << place;
            for (const TMyPlot& pane : plots[0].panes)
                EXPECT_FALSE(std::get<CurveSet>(pane.content).curves.empty()) << plots[0].title << ", " << pane.title;
        }
    }
    EXPECT_TRUE(Run(BlockCommand + 9 * BlockCommandsPerGroup + 2, Dialog::Cancel).empty());
    EXPECT_TRUE(Run(BlockCommand + 400).empty());
    EXPECT_EQ(SortedText(), before);
    EXPECT_FALSE(Experiment().isModified);
}

TEST_F(PlotMenu, OtherPlotsLeaveTheExperimentAlone)
{
    const std::string before = SortedText();
    // Each command is cancelled first, which must open nothing, and then confirmed.
    for (int command : {19029, 19030, 19031, 19032, 18979, 19006}) {
        EXPECT_TRUE(Run(command, Dialog::Cancel).empty()) << command;
        EXPECT_EQ(Run(command, Dialog::Ok).size(), command == 19006 ? 2u : 1u) << command;
    }
    EXPECT_TRUE(ReadWholeFile(Paths().userDir + "contribution.txt"));
    EXPECT_EQ(Run(9198).size(), 1u);

    NextDialog<TURangePlotDlg>([](TURangePlotDlg& dialog) {
        Press(dialog, TURangePlotDlg::Micron);
        Press(dialog, Dialog::Ok);
    });
    EXPECT_EQ(Run(19029).at(0).panes[0].axes.y.title, "Range, µm");

    // No file name is laid ready for the first call, so it opens nothing; the second finds one in
    // user.names.
    EXPECT_TRUE(Run(14756).empty());
    user.names = {ProgramFolder() + "CrossSections/ca48_sn124.cs4"};
    EXPECT_FALSE(std::get<CellMap>(Run(14756).at(0).panes[0].content).cells.empty());
    EXPECT_EQ(SortedText(), before);
}

TEST_F(PlotMenu, SelectionPlotsLetTheUserCorrectTheirBlock)
{
    Settings().plots.brhoPlot = "D2";
    EXPECT_EQ(Run(18883).at(0).title, "Dipole 2 => BrhoPlot");

    Settings().plots.wedgePlot = "S9";
    EXPECT_EQ(Run(18884).at(0).title, "Dipole 4 => WedgePlot") << "nobody chose a block that the line lacks";
    Settings().plots.wedgePlot = "D2";
    // The block now exists but is disabled, which leads to a question, unlike the missing S9, for
    // which another block is taken silently.
    FindBlockByLabel("D2")->SetEnabled(false);
    // The first run takes the No and opens no plot. The second takes the Yes, upon which command
    // 18900 runs; its handler here sets D4 in place of a user, and the plot opens for that block.
    user.answers = {Answer::No, Answer::Yes};
    EXPECT_TRUE(Run(18884).empty());
    EXPECT_EQ(user.heard.back(), "Do You want to correct it? | Wrong default Wedge-plot name!");
    commands.On(18900, [] { Settings().plots.wedgePlot = "D4"; });
    EXPECT_EQ(Run(18884).at(0).title, "Dipole 4 => WedgePlot");
}

TEST_F(PlotMenu, AreaTellsItsTimeInAWindowThatStays)
{
    Options().showTime = 1;
    // With both corners on the setting fragment the area is a single nucleus and quickly
    // calculated.
    Experiment().highest = Experiment().lowest = SettingFragment();
    commands.Run(CalculateAreaAgain);
    EXPECT_EQ(std::ranges::count_if(QApplication::topLevelWidgets(),
                                    [](QWidget* w) { return dynamic_cast<TExpTimeDlg*>(w); }),
              1);
}

}  // namespace
