#pragma once

#include "ui/dialog.h"

class MatrixKinem;

// The fission or two-body reaction with which a Monte Carlo run makes its fragment. It shows the values of its opening.
class TMCFisInfDlg : public Dialog {
public:
    enum {
        Nucleus = 10605,
        Fragment = 10607,
        FinalFragment = 10608,
        FragmentExcitation = 10691,
        PartnerExcitation = 10692,
        Partner = 10694,
        NucleusExcitation = 19640,
        WidestAngle,
        HighestEnergy,
        LowestEnergy,
        NucleusEnergy,
        CrossSection,
        NotProduced = 19648,
        EnergyLabel = 19650,
        NucleusLabel = 19651
    };
    TMCFisInfDlg(Host host, const MatrixKinem& kinematics, double nucleusEnergy_MeVu);
};
