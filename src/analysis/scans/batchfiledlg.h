#pragma once

#include "nucdata/element.h"
#include "platform/options.h"
#include "studies/scans/batchrun.h"
#include "ui/dialog.h"

// What the batch run does for which nuclei. Modeless, so that corners can be picked on the chart; then it may outlive the
// document. Both functions are asked again for another one: for its settings, with the proposed corners, and to name the
// output file. That happens also on "Calculate", unless the user has chosen a file.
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
    TBatchFileDlg(Host host, std::function<BatchSettings&()> getSettings, std::function<void()> nameFile);

private:
    void TakeCorners();
    void ShowRectangle();
    void PickCorner(Celement& corner);

    const std::function<BatchSettings&()> getSettings;
    const std::function<void()> nameFile;
    FragmentRect proposed;
    Celement corners[2];
    unsigned document;
    bool fileChosen = false;
};
