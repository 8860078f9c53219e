#pragma once

#include "ui/dialog.h"

// Against what the debug plot shows the distributions that walk along the line, and whether before or behind the block.
class TDebugPlotDlg : public Dialog {
public:
    enum { Abscissa = 18761, Class = 18771, DeltaPlots = 18773 };
    static constexpr int FissionMode = 6;    // in place of an abscissa
    static inline int abscissaChoice = 0, classChoice = 0, generateDeltaPlots = 1;

    TDebugPlotDlg(Host host, int& abscissa, bool& previous);
    void accept() override;
};
