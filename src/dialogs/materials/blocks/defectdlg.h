#pragma once

#include "dialogs/materials/layerdialog.h"

class BLOCK_M;

class TDefectDlg : public LayerDialog {
public:
    TDefectDlg(Host host, Ctarget& layer);
};

// A material as a detector: its resolutions, its thickness defect and the calibrations of its channels. A calibration
// that was confirmed in its own dialog stays after Cancel.
class TCalibrThickDlg : public LayerDialog {
public:
    enum {
        Calibrate = 9500,    // + 0 to 3: energy loss, time of flight, X, Y
        EnergyInPercent = 9550, EnergyInMeV, PercentResolution, MeVResolution,
        TimeResolution = 9511, XResolution, YResolution
    };
    TCalibrThickDlg(Host host, BLOCK_M& block);
    bool HasCalibrated() const { return calibrated; }

private:
    QWidget* Resolution(int id, const char* characters, double value, std::function<void(double)> store);
    QWidget* CalibrationButton(int id, const char* text, class Calibration& calibration, const char* name);
    void ShowEnergyMode();

    bool calibrated = false;
};
