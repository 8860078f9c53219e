#pragma once

#include "beamline/blocks/calibrationtable.h"
#include "ui/dialog.h"

class BLOCK_Drift;

// Between the pole-tip field of a quadrupole and its current. The field goes back to the caller on OK.
class TQuadCalibr : public Dialog {
public:
    enum { CalibrationFile = 18521, ByField = 34061, ByCurrent, Field, Current, FieldUnit, CurrentUnit };
    TQuadCalibr(Host host, BLOCK_Drift& block, double& field_kG);

private:
    void ReadCalibration();
    void SelectRow();
    void ShowCurrent();

    BLOCK_Drift& block;
    CalibrationTable calibration;
    double edited_kG;
};
