#pragma once

#include "beamline/blocks/block_drift.h"
#include "beamline/calcblock.h"
#include "dialogs/optics/commands.h"
#include "dialogs/optics/dob.h"
#include "drive.h"
#include "examplesetup.h"
#include "plots/window/graph.h"
#include "savedtext.h"
#include "testexperiment.h"
#include "transport/registry.h"
#include "windows/blockdialogs.h"
#include "windows/lists/listwin.h"

#include <fstream>

// Types the text into a cell, or presses a button.
struct Step {
    int id;
    const char* text = nullptr;
};

inline void Do(const Dialog& dialog, std::initializer_list<Step> steps)
{
    for (const Step& step : steps) step.text ? Type(dialog, step.id, step.text) : Press(dialog, step.id);
}

// Presses a button that opens a dialog, takes the steps there and leaves it.
inline void DoBehind(const Dialog& dialog, int button, std::initializer_list<Step> steps, int leave = Dialog::Ok)
{
    NextDialog<Dialog>([=](Dialog& opened) {
        Do(opened, steps);
        Press(opened, leave);
    });
    Press(dialog, button);
}

// The example with 42S behind its last dipole, and the dialogs of the blocks as the main window binds them.
struct BlockDialogs : TestExperiment {
    BlockDialogs()
    {
        OpenExample();
        BindOpticsDialogs();
        BindOpticsCommands(host);
        commands.On(RefreshSetup, [this] { Refresh(), ++refreshes; });
    }
    static void Refresh()
    {
        AssignChargeSections();
        SettingFragment().SetChargesFromStrippers();
        ResultColumns().Rebuild();
        ClearCalculatedNuclei();
        RecalculateOptics();
    }
    template <class B = BLOCK_Optic> static B& Append(BlockKind kind)
    {
        BLOCK* const block = CreateBlock(kind);
        Refresh();
        return static_cast<B&>(*block);
    }
    static BLOCK_Drift& AppendDrift(double length_m, DriftMode mode = DriftMode::Standard)
    {
        auto& drift = Append<BLOCK_Drift>(BlockKind::Drift);
        drift.SetLength(length_m);
        drift.SetElementType(mode);
        drift.UpdateLengthFromType();
        Refresh();
        return drift;
    }
    // As a pane opens it.
    bool Edit(BLOCK& block, std::function<void(Dialog&)> drive)
    {
        NextDialog<Dialog>(std::move(drive));
        return EditBlock(host, block);
    }
    std::string WriteTable(const char* name, const char* text) const
    {
        const std::string path = Paths().userDir + "calibrations/" + name;
        std::ofstream(path) << text;
        return path;
    }
    template <class W> static std::vector<W*> Windows(const QWidget& owner)
    {
        std::vector<W*> found;
        for (QObject* child : owner.children())
            if (auto* one = dynamic_cast<W*>(child)) found.push_back(one);
        return found;
    }
    static std::string Report(const QWidget& owner)
    {
        return Windows<TListWin>(owner).back()->GetPageText().toStdString();
    }
    static const Plot& LastPlot(const QWidget& owner) { return Windows<TGraph>(owner).back()->GetPlot(); }
    static const std::vector<Curve>& Curves(const Plot& plot, int pane)
    {
        return std::get<CurveSet>(plot.panes.at(pane).content).curves;
    }

    ScriptedUser user;
    Commands commands;
    QWidget window;
    Host host{&window, user, commands};
    int refreshes = 0;
};
