// The identification plots, through the menu.

#include "app/frame.h"
#include "app/mainwindow.h"
#include "app/recentfiles.h"
#include "beamline/blocks/block_compound.h"
#include "nucdata/reglage.h"
#include "plots/dialogs/oplotdlg.h"
#include "plots/spectra/bidlg.h"
#include "plots/window/graph.h"
#include "plots/window/runcontrol.h"
#include "transport/area.h"

#include "drive.h"
#include "examplesetup.h"
#include "testexperiment.h"

using testing::HasSubstr;

namespace {

struct IdentificationMenu : TestExperiment {
    IdentificationMenu()
    {
        OpenExample("ca48_identification.kpp");
        recent.SetSettingsFile(folder + "/kovapp.ini");
        auto* window = new TMainWindow(frame, user, commands, recent);
        frame.setCentralWidget(window);
        window->RefreshAll();
    }
    // Hands the window over to the caller. It returns the first graph it meets, so an earlier one
    // must be destroyed before the next call, or that one might be found again.
    std::unique_ptr<TGraph> Open(int command)
    {
        commands.Run(command);
        for (QWidget* window : QApplication::topLevelWidgets())
            if (auto* graph = dynamic_cast<TGraph*>(window)) return std::unique_ptr<TGraph>(graph);
        return nullptr;
    }
    // The share of the events that fall into the view.
    static double Draw(TGraph& graph, int events)
    {
        // The source is asked for after Start() and driven directly for an exact number of events.
        // The grid is not emptied here: counts from an earlier call stay in it and enter the sum.
        graph.GetRun().Start();
        auto& grid = std::get<CountGrid>(graph.GetPlot().panes[0].content);
        graph.GetRun().GetSource()->Run(events, grid);
        graph.GetRun().Stop();
        double sum = 0;
        grid.ForEachBin([&](double, double, double count) { sum += count; });
        return sum / events;
    }

    ScriptedUser user;
    Commands commands;
    TMyRecentFiles recent;
    TFrame frame{user, commands};
};

}  // namespace

TEST_F(IdentificationMenu, AllSixteenOpenAndRun)
{
    // If the variable names a folder, pictures are saved there, and a larger area and more events
    // are used to fill them. Without it the test stays short.
    const char* const pictures = std::getenv("KOVA_PICTURES");
    RunMonitorThatNeverStops monitor;
    CalcArea({18, 29}, pictures ? Celement(8, 10) : Celement(16, 25), monitor);
    for (int kind = 0; kind < 16; ++kind) {
        const std::unique_ptr<TGraph> graph = Open(29010 + kind);
        ASSERT_TRUE(graph) << kind;
        const auto save = [&](const char* what) {
            if (pictures)
                graph->resize(1000, 700), graph->grab().save(QString("%1/%2%3.png").arg(pictures, what).arg(kind));
        };
        EXPECT_GT(graph->GetPlot().panes[0].FindPeaks()->peaks.size(), 5u);
        save("ellipses");
        EXPECT_GT(Draw(*graph, pictures ? 500000 : 2000), 0.999) << kind;
        save("cloud");
    }
    // None of the sixteen may have shown a message or asked a question.
    EXPECT_EQ(user.heard, std::vector<std::string>());
}

TEST_F(IdentificationMenu, TheCloudFollowsSwappedAxesAndOutlivesTheSetup)
{
    std::unique_ptr<TGraph> graph = Open(29010);
    graph->Tools().Run(TGraph::SwapAxes);
    EXPECT_GT(Draw(*graph, 1000), 0.999);
    const TMyPlot& pane = graph->GetPlot().panes[0];
    EXPECT_EQ(pane.axes.y.title, "Time of flight (ns)");
    // 256 lies in the range of one axis only, so this tells that the ranges were swapped along
    // with the titles.
    EXPECT_TRUE(pane.axes.y.Contains(256) && !pane.axes.x.Contains(256));
    commands.Run(RefreshSetup);
    // The grid still holds the first 1000 events, so a second thousand brings the result to about
    // 2000 / 1000 = 2.
    EXPECT_GT(Draw(*graph, 1000), 1.99);

    // The old window has to go before Open() searches for the new one.
    graph.reset();
    graph = Open(29010);
    // The graph was made for a line with M2. Once that block is gone a start must be refused with
    // a message instead of running on the changed line.
    DeleteBlock(FindBlockByLabel("M2"));
    commands.Run(RefreshAll);
    graph->GetRun().Start();
    EXPECT_FALSE(graph->IsRunning());
    EXPECT_THAT(user.heard.back(), HasSubstr("The set-up has changed"));
}

TEST_F(IdentificationMenu, OneIsotopeInEveryPeriodOfTheRf)
{
    // The window is destroyed at the end of this statement, so the later Open() cannot find it.
    ASSERT_TRUE(Open(29010));    // calculates the setting fragment
    Options().plotAllIsotopes = 0;
    Settings().plots.acquisitionStart = 1, Settings().plots.rfDivider = 2;
    NextDialog<Dialog>([](Dialog& dialog) {
        // The dialog asks for the nucleus because plotAllIsotopes is 0. With Z = 15 and N = 24 the
        // mass number is 39, and the divider of 2 makes two peaks of this one isotope.
        CurrentNucleus().SetBareZN(15, 24);
        dialog.done(QDialog::Accepted);
    });
    const std::unique_ptr<TGraph> graph = Open(29010);
    ASSERT_TRUE(graph);
    const std::vector<MapPeak>& peaks = graph->GetPlot().panes[0].FindPeaks()->peaks;
    ASSERT_EQ(peaks.size(), 2u);
    for (const MapPeak& peak : peaks) EXPECT_EQ(peak.fragment->GetA(), 39);
}

TEST_F(IdentificationMenu, WhatIsMissingIsAskedFor)
{
    // No block has this label, so the options dialog comes up; it is left as it is, and no graph
    // opens.
    Settings().plots.y = "M9";
    NextDialog<TOplotDlg>([](TOplotDlg&) {});
    EXPECT_FALSE(Open(29015));
    EXPECT_EQ(user.heard.back(), "See \"Plot Options\" dialog\n ==> Y-detector | \"KOVA++\" -  Attention!");

    Settings().plots.dE2 = "M1";    // which has no thickness
    EXPECT_FALSE(Open(29013));
    // The missing thickness is filled in as well as reported: the material of M1 has 100
    // afterwards, though no graph opens this time.
    EXPECT_THAT(user.heard.back(), HasSubstr("It is now 100 micron: Position"));
    EXPECT_EQ(static_cast<BLOCK_Compound*>(FindBlockByLabel("M1"))->material.GetThickness(), 100);

    NextDialog<TBiDlg>([](TBiDlg&) {});
    commands.Run(14751);
    EXPECT_TRUE(std::filesystem::exists(folder + "/bi.ini"));
}
