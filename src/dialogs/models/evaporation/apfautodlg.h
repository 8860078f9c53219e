#pragma once

#include "dialogs/models/modeldialog.h"

// What the evaporation takes for its barriers and level densities in the automatic mode.
class TApfAutoDlg : public ModelDialog<> {
public:
    enum { A2 = 13206, A1, A0, Correction, UnboundLimit, PairingLimit = 13220 };

    // The barrier correction is shown for this summed mass of particle and daughter.
    TApfAutoDlg(Host host, double partnersMass);

private:
    QLineEdit* MassLimit(int id, int& value);
    void Recalculate() override;

    const double partnersMass;
};
