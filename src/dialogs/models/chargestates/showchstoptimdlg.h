#pragma once

#include "ui/dialog.h"

class ChargeStateOptimization;

// How many combinations of charge states of the current nucleus were tried, and what became of them.
class TShowChStOptimDlg : public Dialog {
public:
    enum {
        Last = 11487, LastShare = 11488, All = 11491, Good = 11492, Zero = 11493, Removed = 11494, GoodShare = 11496,
        ZeroShare = 11497, RemovedShare = 11498, Fragment = 11499
    };
    TShowChStOptimDlg(Host host, const ChargeStateOptimization& statistics);
};
