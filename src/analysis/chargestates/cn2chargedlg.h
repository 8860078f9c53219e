#pragma once

#include "windows/choosers/cnsdlg.h"

// Finds the best combination of charge states of a fragment; "Accept" sets the blocks for it, and the dialog stays
// open.
class TCN2chargeDlg : public TCN2Dlg {
public:
    enum { Calculate = 7160, CurrentCharges = 7161, BestCharges = 7162, BestList = 7164 };
    TCN2chargeDlg(Host host, Creglage& fragment);
    void accept() override;

private:
    void CheckNucleus(bool refuse = false) override;
    void CmCalculate();

    Creglage best;
    bool found = false;    // best is the result for the nucleus of the dialog
};
