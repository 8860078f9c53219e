#pragma once

#include "montecarlo/run/runsetup.h"
#include "ui/dialog.h"

// What happens to rays, and how they are plotted.
class TMCoptionDlg : public Dialog {
public:
    enum {
        HighestOrder = 9100,
        FirstOrder = 9110,
        Angular = 8311,
        Energy,
        Lateral,
        Resolution,
        SpatialResolution,
        Defect,
        AnglesAtMiddle,
        MomentaAtMiddle,
        ChargeStates,
        ReactionLosses,
        EqualCrossSections,
        Acceptances = 8329,
        AlwaysPositive = 8331,
        AllTrajectories = 8365,
        Apertures = 8366,
        XSigma = 8396,
        YSigma = 8397,
        FileSpreads = 18286,
        Recycle = 18287,
        Absolute = 18291,
        MakeDefault = 10519
    };
    // correlated: the reaction ties the angle of the fragment to its energy.
    TMCoptionDlg(Host host, bool correlated, IsotopeSource source);
};
