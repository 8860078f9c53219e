#pragma once

#include "calculators/reactions/fusiondialog.h"

// "Fusion information window": the fusion at the front, the middle and the back of the target, as the experiment was
// when the window opened.
class TFusionInfDlg : public FusionDialog {
public:
    enum Quantity {
        BeamPerNucleon,
        Beam,
        CentreOfMass,
        Excitation,
        Recoil,
        Capture,
        Formation,
        Fusion,
        Fission,
        Breakup
    };
    enum {
        FirstLabel = 7540,
        FirstValue = 7550,
        ResidueEnergy = 7590,
        ResidueCharge = 7592,
        PlotFunction = 7595,
        Calculator
    };
    static int CellOf(int quantity, int depth) { return FirstValue + 10 * depth + quantity; }

    explicit TFusionInfDlg(Host host);

private:
    QWidget* DepthBox();
    void ShowDepths(bool decayed);
};
