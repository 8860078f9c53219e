#pragma once

#include "dialogs/materials/degrader/curvedbasedlg.h"

// The angle of a plain wedge: typed, or fixed from the scan or the formula.
class TCurvedWedgeDlg : public TCurvedBaseDlg {
public:
    enum { FixScanned = 16380, FixFormula = 16382, Aim = 16384 };    // + ProfileAim
    TCurvedWedgeDlg(Host host, BLOCK_Wedge_Dlg& data);

private:
    double GetAngleBeside(int button) const;    // mrad or NoValue
    void SetAngle(ProfileAim aim, double angle_mrad);
    void UpdateProfileView() override;
};
