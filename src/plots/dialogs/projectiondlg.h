#pragma once

#include "plotdata/measure/projection.h"
#include "ui/dialog.h"

class TProjectionDlg : public Dialog {
public:
    enum { WindowX = 5821, WindowY, ContourX, ContourY };
    TProjectionDlg(Host host, Projection& which, bool hasGate);
};
