#pragma once

#include "plots/window/graph.h"
#include "ui/windowtools.h"
#include "transport/area.h"
#include "transport/registry.h"
#include "windows/lists/listwin.h"

#include "dialogs/models/modelsetup.h"

// For dialogs that open plots and lists, and whose settings end in rates.
struct PlotSetup : ModelSetup {
    PlotSetup() { commands.On(CheckRates, [this] { sent.push_back(CheckRates), ClearCalculatedNuclei(); }); }

    static void Open(const std::string& example)
    {
        OpenExample(example);
        EnsureMainMechanismEnabled();
        CurrentNucleus() = SettingFragment();
    }
    static void SetThickness(Compound& material, int Z, double thickness_mgcm2)
    {
        material = Compound(Z, thickness_mgcm2, ThicknessUnit::MgCm2);
    }

    template <class W> static std::vector<W*> WindowsOf(const QWidget& owner)
    {
        std::vector<W*> windows;
        for (QWidget* window : GetModelessWindows(&owner))
            if (auto* wanted = dynamic_cast<W*>(window)) windows.push_back(wanted);
        return windows;
    }

    // At the end of the line by all mechanisms, pps; calculated anew, as the menu does it.
    static double Rate(const Celement& nucleus = SettingFragment())
    {
        ClearCalculatedNuclei();
        RunMonitorThatNeverStops monitor;
        CalcArea(nucleus, nucleus, monitor);
        double sum = 0;
        for (const Ccalc& entry : CalculatedNuclei().nuclei) sum += entry.Get(ColRate);
        return sum;
    }
};
