#pragma once

#include "plotdata/calibration.h"
#include "ui/dialog.h"

// Edits the relation between channels and a physical value, in either direction. OK writes it into the one given.
class TChannelCalibrationDlg : public Dialog {
public:
    enum { Direct = 7801, Inverse, ShownName, Slope, Offset, InverseSlope, InverseOffset, Name, InputPoints };
    TChannelCalibrationDlg(Host host, Calibration& calibration, const std::string& name);

private:
    void ShowDirect();
    void ShowInverse();
    void ApplyMode();

    Calibration edited;
};

// The calibration through two measured points.
class TInputDataDlg : public Dialog {
public:
    enum { Name = 6351, Value1, Value2, Channel1, Channel2 };
    TInputDataDlg(Host host, Calibration& calibration);
};
