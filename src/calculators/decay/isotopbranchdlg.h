#pragma once

#include "calculators/decay/isotopemapdialog.h"

// "Decay branching ratio": the shares of the two ways in which a nucleus decays.
class TIsotopBranchDlg : public IsotopeMapDialog {
public:
    enum { ZWallet = 7170, Save, FirstShare, SecondShare, FirstName, SecondName, FirstUnit, SecondUnit };
    explicit TIsotopBranchDlg(Host host);

private:
    void OnNucleusValid() override;
    void OnNucleusInvalid() override { Enable(Save, false); }
    void ReadShare(int typed, int other);
    void CmSave();
    void CmZWallet();

    double first_percent = 100;
};
