#pragma once

#include "calculators/decay/decaydialog.h"

// Half-life for spontaneous fission by six models.
class TSpontaneousDlg : public DecayDialog {
public:
    enum {
        Measured = 7335,
        MeasuredYears,
        QSymmetric = FirstEnergy,
        Barrier,
        FissilityRatio = 7395,
        FinalYears = 7397
    };
    explicit TSpontaneousDlg(Host host);

private:
    void OnNucleusValid() override;
};
