/*
 * Gives the optics dialog tests a loaded example, a scripted user and a host, with helpers that
 * reach a dipole or append a block and bring the optics up to date.
 */
#pragma once

#include "beamline/blocks/block_d.h"
#include "beamline/blocks/block_drift.h"
#include "drive.h"
#include "examplesetup.h"
#include "savedtext.h"
#include "testexperiment.h"

// The example with its four dipoles and its wedge, and a main window that only counts its refreshes.
struct DesignTest : TestExperiment {
    DesignTest()
    {
        OpenExample();
        commands.On(RefreshAll, [this] { ++refreshes; });
    }
    // The cast is unchecked: n counts from 1 and must name a dipole that the line has.
    static BLOCK_D& Dipole(int n) { return *static_cast<BLOCK_D*>(FindBlockOfKind(BlockKind::Dipole, n)); }
    template <class B> static B& Append(BlockKind kind)
    {
        auto* block = static_cast<B*>(CreateBlock(kind));
        AssignChargeSections();
        RecalculateOptics();
        return *block;
    }
    static bool IsWritable(const Dialog& dialog, int id)
    {
        return dialog.Control(id)->isEnabled() && !dialog.Control(id)->property("readOnly").toBool();
    }
    std::string LastHeard() const { return user.heard.empty() ? "" : user.heard.back(); }

    ScriptedUser user;
    Commands commands;
    // Built from user and commands, so it must stay declared after them.
    Host host{nullptr, user, commands};
    int refreshes = 0;
};
