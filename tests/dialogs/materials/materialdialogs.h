#pragma once

#include "beamline/blocks/block_wedge.h"
#include "drive.h"
#include "examplesetup.h"
#include "savedtext.h"
#include "testexperiment.h"

// The example with the wedge, and somebody at the dialogs.
struct MaterialDialogs : TestExperiment {
    MaterialDialogs() { OpenExample(); }
    static BLOCK_Wedge& Wedge() { return static_cast<BLOCK_Wedge&>(*FindBlockOfKind(BlockKind::Wedge, 1)); }

    // Presses a button that opens a further dialog, and drives that.
    template <class D>
    static void Through(Dialog& dialog, int button, std::function<void(D&)> drive)
    {
        if (!InReach(dialog, button)) return;
        NextDialog<D>(drive);
        Press(dialog, button);
    }
    std::string LastHeard() { return user.heard.empty() ? "" : user.heard.back(); }

    ScriptedUser user;
    Commands commands;
    Host host{nullptr, user, commands};
};
