#pragma once

#include "ui/dialog.h"

// From the rigidity of the first magnet, set on the beam: the energy of the beam, or the thickness of the target.
class TCalibratDlg : public Dialog {
public:
    enum { EnergyCharge = 100, Energy, ThicknessCharge, ThicknessByMass, ThicknessByLength };
    explicit TCalibratDlg(Host host);
    void accept() override {}

private:
    void Recalculate();
};
