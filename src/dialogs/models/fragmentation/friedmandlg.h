#pragma once

#include "dialogs/models/modeldialog.h"

// Friedman's model of the momentum width, with what it makes of the setting fragment.
class TFriedmanDlg : public ModelDialog<> {
public:
    enum {
        ReactionLine = 16948, QValue = 11502, Surface, Sum, UsePrefragment, Width = 11510, Coulomb, SurfaceCoefficient,
        Mode = 11520,    // + the mode of the separation energy
        PrefragmentName = 11530, PrefragmentMass, PrefragmentNameLabel, PrefragmentMassLabel
    };

    explicit TFriedmanDlg(Host host);

private:
    void Recalculate() override;
};
