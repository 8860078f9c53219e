#pragma once

#include "plotdata/contents/countgrid.h"

#include <QElapsedTimer>
#include <QTimer>
#include <functional>
#include <memory>

class QPushButton;
class TGraph;
class User;

// The run of a Monte Carlo plot: its button, and the timer that draws events into the first pane. A zoom, swap or
// reversal empties the grid and restarts the source; nothing else loses a count.
//
//     ShowPlot(host, plot, std::move(source))->GetRun().Start();
class RunControl : public QObject {
public:
    enum { StartRun = 12053, PauseRun = 12054, ContinueRun = 12055 };    // commands of the window

    RunControl(TGraph& graph, User& user, std::unique_ptr<EventSource> source);

    void Start();    // or go on
    void Stop();
    void SetSource(std::unique_ptr<EventSource> other);    // the counts stay; the run is not started
    std::unique_ptr<EventSource> TakeSource() { return std::move(source); }
    EventSource* GetSource() const { return source.get(); }
    QPushButton& GetButton() const { return *button; }

    // Runs before the first start, and may give the plot its source, its axes and its grid. False: no start. A pane
    // that has no grid by then gets one over its view.
    std::function<bool()> prepare;

private:
    CountGrid* FindGrid() const;
    bool IsOutdated() const;
    void LayGrid();
    void Tick();
    void ShowCounts();
    void PlaceButton();
    bool eventFilter(QObject*, QEvent* event) override;

    TGraph& graph;
    User& user;
    std::unique_ptr<EventSource> source;
    QPushButton* button;
    QTimer timer;
    QElapsedTimer sincePaint;
    int batch = 1;    // events that take some ten milliseconds
};
