#pragma once

#include "dialogs/optics/dob.h"

class BLOCK_D;

// Magnetic dipole: rigidity, field and current in step through radius and calibration, and the bend.
class TBrhoDlg : public TDOB {
public:
    enum { Radius = 18570, Angle = 18571, Length = 18573, MatrixCalculations = 18583 };
    TBrhoDlg(Host host, BLOCK_D& block);
    void accept() override;
    void reject() override;

protected:
    static constexpr int Brho = 0, BRead = 1, BSet = 2, CoilCurrent = 3;    // the rows
    double GetReferenceValue(int row) const override;
    void FollowReference() override;
    void UpdateModeControls() override;
    void ReadCalibrationFile() override;
    void ReadRadius();
    void ReadAngle();

    BLOCK_D& dipole;

private:
    void UpdateLength();
    void CheckLength();

    struct Saved { double radius_m, angle_deg, brho_Tm; } saved;
};
