#include "plots/window/runcontrol.h"

#include "platform/options.h"
#include "platform/user.h"
#include "plotdata/countingsource.h"
#include "plots/window/canvas.h"
#include "plots/window/graph.h"

#include <QtWidgets>

using RunState = TGraph::RunState;

constexpr int Tick_ms = 50, Batch_ms = 10, Repaint_ms = 400;

RunControl::RunControl(TGraph& graph, User& user, std::unique_ptr<EventSource> events)
    : QObject(&graph), graph(graph), user(user), source(std::move(events)),
      button(new QPushButton("Monte Carlo", &graph.Canvas()))
{
    button->setFocusPolicy(Qt::NoFocus);
    button->setToolTip("Apply the Monte Carlo method");
    button->hide();
    connect(button, &QPushButton::clicked, this, [this] { this->graph.IsRunning() ? Stop() : Start(); });
    timer.callOnTimeout(this, [this] { Tick(); });
    for (const int id : {StartRun, ContinueRun}) graph.On(id, [this] { Start(); });
    for (const int id : {int(PauseRun), int(TGraph::StopRun)}) graph.On(id, [this] { Stop(); });

    graph.Canvas().laidOut = [this] { PlaceButton(); };
    // Until it has run the plot is empty, so any click starts it; but an identification plot has its ellipses to look
    // at.
    graph.Canvas().takeClick = [this] {
        const bool starts = source && this->graph.GetRunState() == RunState::NotStarted &&
                            this->graph.GetPlot().kind != PlotKind::Identification;
        if (starts) Start();
        return starts;
    };
    graph.viewChanged = [this] {
        if (!source || !FindGrid() || IsOutdated()) return;    // what cannot be counted again stays
        LayGrid();
        source->Restart();
        ShowCounts();
    };
    graph.installEventFilter(this);
}

CountGrid* RunControl::FindGrid() const
{
    Plot& plot = graph.GetPlot();
    return plot.panes.empty() ? nullptr : std::get_if<CountGrid>(&plot.panes.front().content);
}

bool RunControl::IsOutdated() const
{
    const auto* counting = dynamic_cast<const CountingSource*>(source.get());
    return counting && counting->IsOutdated();
}

// Empty cells over the present view.
void RunControl::LayGrid()
{
    const PlotKind kind = graph.GetPlot().kind;
    const bool ofRays = kind >= PlotKind::MonteCarloIsol;
    const int cells = GetRunGridSize(ofRays ? Options().MCpixelTrans : Options().MCpixel);
    TMyPlot& pane = graph.GetPlot().panes.front();
    CountGrid& grid = FindGrid() ? *FindGrid() : pane.content.emplace<CountGrid>();
    grid.Reset(cells, {pane.axes.x.GetLow(), pane.axes.x.GetHigh()}, cells,
               {pane.axes.y.GetLow(), pane.axes.y.GetHigh()});
    grid.labels.clear();
}

void RunControl::SetSource(std::unique_ptr<EventSource> other)
{
    Stop();
    source = std::move(other);
    batch = 1;
}

void RunControl::Start()
{
    if (graph.IsRunning() || graph.GetPlot().panes.empty()) return;
    const bool first = graph.GetRunState() == RunState::NotStarted;
    if ((first && prepare && !prepare()) || !source) return;
    if (IsOutdated()) {
        user.Show(Box::Note, "The set-up has changed since this plot was made.\nIts run cannot go on.", "Monte Carlo");
        return;
    }
    if (!FindGrid() || FindGrid()->GetColumns() == 0) LayGrid();
    button->setText("STOP");
    button->setToolTip("Stop Acquisition");
    graph.SetRunState(first ? RunState::Running : RunState::Continued);
    sincePaint.invalidate();
    timer.start(0);
}

void RunControl::Stop()
{
    if (!graph.IsRunning()) return;
    timer.stop();
    button->setText("Continue");
    button->setToolTip("Continue Acquisition");
    graph.SetRunState(RunState::Stopped);
    ShowCounts();
    source->Stop();
}

void RunControl::Tick()
{
    // A modal dialog may be changing what the source reads; but not the one that has opened this plot.
    const QWidget* const modal = QApplication::activeModalWidget();
    bool waits = modal != nullptr;
    for (const QWidget* owner = &graph; owner && waits; owner = owner->parentWidget()) waits = owner != modal;
    timer.setInterval(waits ? Tick_ms : 0);
    if (waits) return;

    QElapsedTimer clock;
    clock.start();
    for (qint64 before = 0; before < Tick_ms;) {
        if (!source->Run(batch, *FindGrid())) return Stop();
        const qint64 took = clock.elapsed() - before;
        if (took < Batch_ms && batch < 1 << 24) batch *= 2;
        else if (took > 2 * Batch_ms) batch = std::max(batch / 2, 1);
        before += took;
    }
    if (!sincePaint.isValid() || sincePaint.hasExpired(Repaint_ms)) ShowCounts();
}

void RunControl::ShowCounts()
{
    FindGrid()->rates = source->GetRates();
    graph.GetPlot().panes.front().ComputeContourStats();
    graph.Redraw();
    sincePaint.start();
}

void RunControl::PlaceButton()
{
    button->setGeometry(graph.Canvas().GetLayout().runButton.toRect());
    button->setVisible(source || prepare);
}

bool RunControl::eventFilter(QObject*, QEvent* event)
{
    if (event->type() == QEvent::Close) Stop();
    return false;
}
