#pragma once

#include "plotdata/plot.h"
#include "ui/dialog.h"

// How the curves of all panes are drawn. A curve is hidden or shown at once, whatever closes the dialog.
class TMethodsDlg : public Dialog {
public:
    enum { FirstMethod = 15200, Pane = 15210, Slits, Grids, Thickness, Symbols = 15220, Errors, Visible, WhichCurve };
    TMethodsDlg(Host host, Plot& plot, std::function<void()> redraw);    // the first pane holds curves

private:
    Curve* FindCurve();
    void SelectPane();
    void SelectCurve();

    Plot& plot;
    CurveMethod method;
};
