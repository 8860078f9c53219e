#pragma once

#include "plots/showplot.h"

#include <QMainWindow>

// The window in which every plot is shown.
class TGraph : public QMainWindow {
public:
    enum { PutOptimum = 12039, MonteCarloStatistics = 12074, ShowContributions = 12587 };

    TGraph(Host host, Plot plot, std::unique_ptr<EventSource> source = {});

    // Binds a button that acts on the experiment.
    void On(int id, std::function<void()> run) { tools.On(id, std::move(run)); }
    Commands& Tools() { return tools; }    // of this window
    Plot& GetPlot() { return plot; }
    void Redraw() { update(); }            // after a change of the plot

private:
    Plot plot;
    std::unique_ptr<EventSource> source;
    Commands tools;
};
