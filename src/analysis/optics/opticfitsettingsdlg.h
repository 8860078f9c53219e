#pragma once

#include "ui/dialog.h"

// The settings of the Levenberg-Marquardt minimiser, and sample problems on which to try them.
class TOpticFitSettingsDlg : public Dialog {
public:
    enum { Iterations = 3001, Example = 3002, RunSamples = 3003, UseBounds = 3004, Option = 3010, MakeDefault = 10519 };
    explicit TOpticFitSettingsDlg(Host host);

private:
    void ReadCells();
    void CmRunSamples();
};
