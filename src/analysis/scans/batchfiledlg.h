#pragma once

#include "nucdata/element.h"
#include "studies/scans/batchrun.h"
#include "ui/dialog.h"

// What the batch run does for which nuclei. Modeless, so that corners can be picked on the chart; the settings must
// outlive it.
class TBatchFileDlg : public Dialog {
public:
    enum {
        FileName = 8774,
        Browse = 8775,
        TargetOptions = 8782,
        FirstCorner = 8791,
        SecondCorner = 8792,
        ZMin = 8793,
        NMin = 8794,
        ZMax = 8795,
        NMax = 8796,
        OptimumTarget = 8990,
        ChargeSearch = 8991,
        WedgeAngle = 8992,
        Tune = 8993,
        Transmit = 8994
    };
    TBatchFileDlg(Host host, BatchSettings& settings);

private:
    void ShowRectangle();
    void PickCorner(Celement& corner);

    Celement corners[2];
};
