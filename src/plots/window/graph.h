#pragma once

#include "plots/showplot.h"

#include <QMainWindow>

class PlotCanvas;
class QToolBar;
class RunControl;
enum class PagePart;

// The window in which every plot is shown: the sheet, a tool box by the kind of the plot, and a menu.
class TGraph : public QMainWindow {
public:
    enum {
        PrintPage = 12030, LogScale = 12031, ReverseX = 12034, FillPeaks = 12035, Identification = 12036,
        PrintHalfPage = 12037, PutOptimum = 12039, Colours = 12041, Legends = 12042, SmoothMap = 12045, SaveTable = 12046,
        SwapAxes = 12047, Help = 12048, Methods = 12056, AxisLimits = 12057, Calibrations = 12058, SizedCells = 12059,
        ZScale = 12061, Statistics = 12065, Rings = 12067, SavePeaks = 12068, Gate = 12069, Projections = 12070,
        SaveSpectrum = 12071, ChartBackground = 12072, IsomerRates = 12073, MonteCarloStatistics = 12074,
        LargerText = 12075, SmallerText = 12076, ShowContributions = 12587, Unzoom = 12755,
        FirstPane = 12760,    // and the following ones: a pane in a window of its own
        StopRun = 7451        // Esc in a Monte Carlo plot
    };
    enum class RunState { NotStarted = -1, Running = 0, Stopped = 1, Continued = 2 };

    TGraph(Host host, Plot plot, std::unique_ptr<EventSource> source = {});

    // Binds a button that acts on the experiment. Its rule is asked again whenever the set-up has changed.
    void On(int id, std::function<void()> run, std::function<bool()> allowed = [] { return true; });
    Commands& Tools() { return tools; }    // of this window
    std::vector<int> GetButtons() const;   // of the tool box, from the top
    Plot& GetPlot() { return plot; }
    void ShowTitle();    // that of the plot, in the frame
    PlotCanvas& Canvas() { return *canvas; }
    void Redraw();                         // after a change of the plot

    // While a run goes on the tools are hidden and the mouse changes nothing; some tools wait for the first run.
    RunControl& GetRun() { return *runControl; }    // plots/window/runcontrol.h; of a Monte Carlo plot only
    void SetRunState(RunState state);
    RunState GetRunState() const { return runState; }
    bool IsRunning() const { return runState == RunState::Running || runState == RunState::Continued; }
    void ShowIdentButton(bool shown);
    std::function<void()> viewChanged;    // by a zoom, unzoom, swap, reversal, other limits or other rates of the peaks

private:
    Host Here() { return {this, user, commands}; }
    void CreateToolBox();
    void BindViewCommands();
    void BindDialogCommands();
    void BindOutputCommands();
    void Bind(int id, std::function<void()> run, std::function<bool()> allowed = [] { return true; });    // and redraw
    template <class Content> bool Shows() const
    {
        return !plot.panes.empty() && std::holds_alternative<Content>(plot.panes.front().content);
    }
    template <class Content, class F> void ForEach(F change)
    {
        for (TMyPlot& pane : plot.panes)
            if (auto* content = std::get_if<Content>(&pane.content)) change(*content);
    }
    PeakMap* FindPeaks() { return plot.panes.empty() ? nullptr : plot.panes.front().FindPeaks(); }
    bool WaitsForRun() const;
    void ChangeView(const std::function<void(TMyPlot&)>& change);
    int ChoosePane();    // -1: cancelled

    void CmPrint(PagePart part);
    void CmSaveTable();
    void CmSaveSpectrum();
    bool CmSavePeaks();
    void CmOpenPane(int pane);
    void OnPeakDoubleClicked(int pane, int peak);

    void keyPressEvent(QKeyEvent*) override;
    void closeEvent(QCloseEvent*) override;
    void changeEvent(QEvent*) override;

    User& user;
    Commands& commands;    // of the program
    Plot plot;
    Commands tools;
    PlotCanvas* canvas;
    QToolBar* toolBox = nullptr;
    RunControl* runControl = nullptr;
    RunState runState = RunState::NotStarted;
    bool followsSetup = false;
};

// What the user chose last in any plot window; the next one begins with it.
struct PlotHabits {
    int textUnit = 35;
    int lineThickness = 2;
};
PlotHabits& LastPlotHabits();
