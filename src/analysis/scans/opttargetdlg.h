#pragma once

#include "ui/dialog.h"

// What the search for the optimum target makes largest, and how finely it looks.
class TOptTargetDlg : public Dialog {
public:
    enum { Smoothing = 5649, Points = 5657, MakeDefault = 5663, Parameter = 12402 };
    explicit TOptTargetDlg(Host host);
};
