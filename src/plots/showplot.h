#pragma once

#include "plotdata/plot.h"
#include "ui/commands.h"

#include <memory>

class TGraph;    // plots/window/graph.h, for who binds a button: graph->On(TGraph::PutOptimum, [=] { ... })

// Opens a window on the plot. It deletes itself when closed: keep it in a QPointer, or listen to QObject::destroyed.
// A Monte Carlo plot gets the source of its events.
TGraph* ShowPlot(Host host, Plot plot, std::unique_ptr<EventSource> source = {});
