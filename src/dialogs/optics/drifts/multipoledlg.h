#pragma once

#include "beamline/blocks/calibrationtable.h"
#include "dialogs/optics/drifts/quadrupoledlg.h"

// Magnetic quadrupole with a sextupole upon it.
class TMultipoleDlg : public TQuadrupoleDlg {
public:
    enum { FieldCalibration = 3407, Current = 3415, SextField = 3442, SextRadius = 3443 };
    TMultipoleDlg(Host host, BLOCK_Drift& block);

private:
    void UpdateControls() override;
    void CalculateMatrix() override;
    void ScaleFields(double factor) override;
    void RigidityFixed() override { CellChanged(); }
    void ReadCalibration();
    void CmFieldCalibration();

    static const Wording words;
    CalibrationTable calibration;
    std::string calibrationProblem;    // why there is no table
};
