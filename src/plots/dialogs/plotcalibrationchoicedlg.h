#pragma once

#include "plotdata/axes.h"
#include "ui/dialog.h"

// Physical values or channels at the axes, and the calibrations between them. What is stored also goes to the
// detectors.
class TPlotCalibrationChoiceDlg : public Dialog {
public:
    enum { YCalibration = 7901, XCalibration, XChannels, XValues, YChannels, YValues, Apply = 7916 };
    TPlotCalibrationChoiceDlg(Host host, PlotAxes& axes, std::function<void()> redraw);

private:
    QWidget* AxisGroup(const char* title, PlotAxis& axis, Calibration& copy, int channels, int button,
                       const char* text);

    Calibration x, y;
    std::vector<std::function<void()>> applies;
};
