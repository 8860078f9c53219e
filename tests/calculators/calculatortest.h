/*
 * Opens the example experiment for a test and supplies the host that gives calculators their
 * parent window, their user and their commands. Plots opened under that window can be fetched with
 * LastPlot or saved as pictures.
 */
#pragma once

#include "drive.h"
#include "examplesetup.h"
#include "plots/window/graph.h"
#include "testexperiment.h"

#include <gmock/gmock.h>

// The example set-up, and a window that owns the calculators and their plots.
struct CalculatorTest : TestExperiment {
    CalculatorTest() { OpenExample(); }

    TGraph& LastPlot()
    {
        TGraph* last = nullptr;
        for (QWidget* window : owner.findChildren<QWidget*>())
            if (auto* graph = dynamic_cast<TGraph*>(window)) last = graph;
        if (!last) throw std::runtime_error("no plot opened");
        return *last;
    }
    // For a look: KOVA_PICTURES names a folder.
    static void Photograph(QWidget& window, const char* name)
    {
        const char* folder = std::getenv("KOVA_PICTURES");
        if (!folder) return;
        window.show();
        if (dynamic_cast<TGraph*>(&window)) window.showNormal(), window.resize(1300, 800);
        QCoreApplication::processEvents();
        window.grab().save(QString("%1/%2.png").arg(folder, name));
    }

    ScriptedUser user;
    Commands commands;
    QWidget owner;
    // Must stay below the three members it is built from, since members are initialised in order
    // of declaration.
    Host host{&owner, user, commands};
};
