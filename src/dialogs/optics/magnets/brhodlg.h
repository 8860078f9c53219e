#pragma once

#include "dialogs/optics/dob.h"

class BLOCK_D;

// Magnetic dipole: rigidity, field and current in step through radius and calibration, and the bend.
class TBrhoDlg : public TDOB {
public:
    enum { Radius = 18570, Angle = 18571, Length = 18573, MatrixCalculations = 18583 };
    TBrhoDlg(Host host, BLOCK_D& block);

protected:
    TBrhoDlg(Host host, BLOCK_D& block, int features);    // arranges nothing
    QWidget* FieldBox();
    QWidget* BendBox();    // of a compensating dipole it only shows radius and angle

    void UpdateControls() override;
    void ReadCalibrationFile() override;
    virtual bool CmMatrixCalculations();    // true: the block has a new matrix

    static constexpr double SmallestRadius_m = 0.001;
    BLOCK_D& dipole;

private:
    static constexpr int Brho = 0, BRead = 1;    // rows
    const char* GetWarning() const override;
};
