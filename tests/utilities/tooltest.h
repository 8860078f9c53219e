/*
 * Gives the tests of utilities a default setup, a scripted user, a command table and a monitor
 * that lets calculations run to their end, with helpers to write input files and to get at graphs
 * and curves.
 */
#pragma once

#include "beamline/block.h"
#include "drive.h"
#include "examplesetup.h"
#include "platform/files.h"
#include "platform/text.h"
#include "plots/window/graph.h"
#include "testexperiment.h"

// A set-up utility over the default experiment.
class ToolTest : public TestExperiment {
protected:
    ToolTest() { CreateDefaultSetup(); }

    std::string Write(const std::string& name, const std::string& text)    // in the user's folder "files"
    {
        const std::string path = Paths().filesDir + "/" + name;
        EXPECT_TRUE(WriteWholeFile(path, text));
        return path;
    }
    static std::vector<TGraph*> GraphsOf(const QWidget& owner)
    {
        std::vector<TGraph*> graphs;
        // Looks at direct children; a graph deeper in the widget tree is not found.
        for (QObject* child : owner.children())
            if (auto* graph = dynamic_cast<TGraph*>(child)) graphs.push_back(graph);
        return graphs;
    }
    // The curves belong to the plot, so copy them if the plot is a temporary. A wrong pane number,
    // or a pane without curves, throws.
    static const std::vector<Curve>& CurvesOf(const Plot& plot, int pane = 0)
    {
        return std::get<CurveSet>(plot.panes.at(pane).content).curves;
    }

    ScriptedUser user;
    Commands commands;
    Host host{nullptr, user, commands};
    RunMonitorThatNeverStops monitor;
};
