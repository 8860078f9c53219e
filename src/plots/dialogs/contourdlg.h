#pragma once

#include "plotdata/plot.h"
#include "ui/dialog.h"

// The gate of the first pane: deletes, loads, saves and lists it. It is accepted when the user wants to draw a new one.
class TPlotContourDlg : public Dialog {
public:
    enum { State = 12780, Create, Delete, Load, Save, View, PointCount = 12787, FileName };
    TPlotContourDlg(Host host, Plot& plot, std::function<void()> redraw);

private:
    void UpdateStatus();
    void BuildHeader();
    void CmLoad();
    void CmSave();
    void CmView();

    const std::string title;
    TMyPlot& pane;
    std::function<void()> redraw;
    std::string comment;    // of the file, from loading to viewing and saving
};
