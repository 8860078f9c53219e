#pragma once

#include "beamline/lastchoice.h"
#include "calculators/reactions/fusiondialog.h"

// "Fusion-Residue calculator": one of six energies of the fusion is typed, the others follow.
class TFusionCalcDlg : public FusionDialog {
public:
    enum { FirstChoice = 7510, FirstEnergy = 7520, CrossSection = 7530, Charge };    // + FusionEnergy
    explicit TFusionCalcDlg(Host host);

private:
    Row EnergyRow(int quantity);
    void Select(int quantity);
    void StartAtBeamEnergy();
    void Update();

    ReactionKey reaction;
    int selected = 0;
};
