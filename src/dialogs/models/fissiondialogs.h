#pragma once

#include "ui/commands.h"

#include <functional>

// The dialogs of fission, as the dialogs of the other mechanisms open them: true after OK. Their buttons are grey while
// an entry is empty.
struct FissionDialogs {
    std::function<bool(Host)> coulombFission, abrasionFission, properties;
};

inline FissionDialogs& FissionSettingsDialogs()
{
    static FissionDialogs dialogs;
    return dialogs;
}
