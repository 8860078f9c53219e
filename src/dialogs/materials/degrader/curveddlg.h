#pragma once

#include "dialogs/materials/degrader/profilebasedlg.h"

// A bent foil that acts as a wedge of the scanned or of a typed angle.
class TCurvedDlg : public TProfileBaseDlg {
public:
    enum { Height = 16324 };
    TCurvedDlg(Host host, BLOCK_Wedge_Dlg& data);

private:
    double GetDesignAngle() const;    // mrad or NoValue
    void UpdateProfileView() override;
    void CmCalculate() override;
    void CmPlot() override;

    double userAngle_mrad;
};
