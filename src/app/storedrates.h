#pragma once

#include "experiment/setuptext.h"
#include "transport/registry.h"

#include <optional>

class Commands;

// The calculated nuclei belong to the set-up that they were calculated for, and go when an edit of it stays. While a
// dialog is open, its Cancel may still take the edit back: then they come back too, and the document is as unchanged as
// before.
class StoredRates {
public:
    explicit StoredRates(Commands& commands) : commands(commands) {}
    void BelongToSetup() { setup = DescribeSetup(); }    // as it is now
    bool FollowSetup();                                  // true: the rates are others now, or none
    void Clear();                                        // for any other reason, say a new mass

private:
    void FollowChange(const SetupText& before);
    void WaitForDialog(const SetupText& before);

    // As it was before the dialog.
    struct Aside {
        SetupText setup;
        std::optional<NucleusRegistry> results;    // while the present ones are of another set-up
        int lastIndex;
        bool isModified;
    };
    Commands& commands;
    SetupText setup;
    std::optional<Aside> aside;
};
