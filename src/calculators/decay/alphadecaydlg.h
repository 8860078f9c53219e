#pragma once

#include "calculators/decay/decaydialog.h"

// Half-life for alpha decay by four systematics.
class TAlphaDecayDlg : public DecayDialog {
public:
    enum { Measured = 7314, QAlpha = FirstEnergy, OverBarrier };
    explicit TAlphaDecayDlg(Host host);

private:
    void OnNucleusValid() override;
};
