#pragma once

#include "nucdata/proj.h"
#include "reactions/kinematics/partners.h"
#include "ui/dialog.h"

// Base of the dialogs that set up a reaction: a row for each of the four partners, with its name, mass excess and
// excitation. It works on copies, at first of the projectile and the target of the experiment.
class PartnersDialog : public Dialog {
public:
    enum {
        BeamButton = 8910, TargetButton = 8911, FragmentButton = 8913, ResidualButton = 8914,
        Name = 7320, MassExcess = 7310, Excitation = 8920,    // + ReactionPartners::A to D
        EnergyButton = 7330, Energy = 7340, QValue = 7345
    };

protected:
    PartnersDialog(Host host, const std::string& title);

    QWidget* PartnersBox();
    void ShowPartners();    // names and mass excesses

    // Each opens a dialog; false: cancelled. The residual has to be derived again.
    bool ChooseBeam();
    bool ChooseNucleus(int partner, const char* title);

    Cproj beam;
    ReactionPartners partners;
};
