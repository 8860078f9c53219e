#pragma once

#include "beamline/lastchoice.h"
#include "ui/dialog.h"

struct DebugPlotChoices {
    int abscissa = 0, fromClass = 0, deltaPlots = 1;
};

// Against what the debug plot shows the distributions that walk along the line, and whether before or behind the block.
class TDebugPlotDlg : public Dialog {
public:
    enum { Abscissa = 18761, Class = 18771, DeltaPlots = 18773 };
    static constexpr int FissionMode = 6;    // in place of an abscissa
    static inline LastChoice<DebugPlotChoices> last;

    TDebugPlotDlg(Host host, int& abscissa, bool& previous);
    void accept() override;
};
