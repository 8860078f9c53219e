/*
 * Gives the plot window tests an open window and a mouse made of synthetic events sent straight to
 * its canvas. Open has to run first, because it sets graph, which the layout, command and mouse
 * helpers dereference; a second Open points graph at the new window.
 */
#pragma once

#include "drive.h"
#include "exampleplots.h"
#include "experiment/experimentstate.h"
#include "plots/window/canvas.h"
#include "plots/window/graph.h"
#include "scripteduser.h"
#include "testexperiment.h"

// A plot window of 800 x 600 under a main window, and a mouse.
class PlotWindow : public TestExperiment {
protected:
    PlotWindow()
    {
        CreateDefaultSetup();
        LastPlotHabits() = {};
    }
    Host Here() { return {&main, user, commands}; }
    TMyPlot& Open(Plot plot)
    {
        graph = ShowPlot(Here(), std::move(plot));
        graph->resize(800, 600);
        QCoreApplication::processEvents();
        for (int i = 0; i < 3; ++i) Mouse(QEvent::MouseMove, {1, 1}, Qt::NoButton);    // as after any activation
        return graph->GetPlot().panes.front();
    }
    const PaneLayout& Places(int pane = 0) { return graph->Canvas().GetLayout().panes[pane]; }
    void Run(int id) { graph->Tools().Run(id); }
    TGraph* Newest()
    {
        // The cast is unchecked, so it holds only while the main windows under main are plot
        // windows. Null means that there is none.
        return main.findChildren<QMainWindow*>().empty()
                   ? nullptr
                   : static_cast<TGraph*>(main.findChildren<QMainWindow*>().last());
    }

    void Mouse(QEvent::Type type, QPointF at, Qt::MouseButton button = Qt::LeftButton)
    {
        QMouseEvent event(type, at, at, button, button, {});
        QCoreApplication::sendEvent(&graph->Canvas(), &event);
    }
    void Drag(QPointF from, QPointF to, Qt::MouseButton button = Qt::LeftButton)
    {
        Mouse(QEvent::MouseButtonPress, from, button);
        // The move reports no pressed button, so the canvas learns of the drag from the press and
        // the release alone.
        Mouse(QEvent::MouseMove, to, Qt::NoButton);
        Mouse(QEvent::MouseButtonRelease, to, button);
    }
    void Click(QPointF at, Qt::MouseButton button = Qt::LeftButton) { Drag(at, at, button); }

    ScriptedUser user;
    Commands commands;
    QWidget main;
    QPointer<TGraph> graph;
};
