#pragma once

#include "nucdata/target.h"
#include "ui/dialog.h"

// The tilt that makes of the thickness of a layer the one wanted along the beam. OK gives both to the layer.
class TThickAngleDlg : public Dialog {
public:
    enum { TypeNormal = 8215, TypeEffective = 8216, Effective = 3620, Normal = 3621, Angle = 3622, UnitName = 3623 };
    TThickAngleDlg(Host host, Ctarget& material);

private:
    void CmChoice();
    void Compute();

    double normal, effective;    // in the unit of the layer
    double angle_deg = 0;        // negative: there is none
};
