#pragma once

#include "calculators/kinematics/partnersdialog.h"

class ReactionCinematiqueDistribution;

// The first step of the converter of differential cross sections between laboratory and centre of mass: who takes part.
class TUtilDifCSDlg : public PartnersDialog {
public:
    explicit TUtilDifCSDlg(Host host);
    ReactionCinematiqueDistribution GetKinematics() const;    // of what is shown

private:
    void UpdateResidual();
    void ShowParticipants();
};
