#include "plots/window/graph.h"

TGraph::TGraph(Host host, Plot shown, std::unique_ptr<EventSource> events)
    : QMainWindow(host.parent), plot(std::move(shown)), source(std::move(events))
{
    setAttribute(Qt::WA_DeleteOnClose);
    setWindowTitle(QString::fromStdString(plot.title));
}

TGraph* ShowPlot(Host host, Plot plot, std::unique_ptr<EventSource> source)
{
    auto* graph = new TGraph(host, std::move(plot), std::move(source));
    graph->show();
    return graph;
}
