#pragma once

#include "dialogs/models/modeldialog.h"
#include "evaporation/abrasionfission.h"

// The three regions of abrasion-fission, a column each.
class RegionRowsDlg : public Dialog {
public:
    enum {
        Collision = 3800, Sum = 3848,
        // + the region
        MainRegion = 4350, Excitation = 4353, CrossSection = 4357, Fissile = 4364, TakesPart = 4372
    };

protected:
    using Nuclei = std::array<AF_FissileNucleus, 3>;
    using Dialog::Dialog;

    QWidget* RegionBox();
    void ShowBeam(const BeamState& state);
    void ShowChoice(int mainRegion, int regionBits);
    void ShowNuclei(const Nuclei& nuclei);
    void ShowSum(const char* format, const Nuclei& nuclei);    // of the regions that are checked
};

// The settings before the last change, only to look at; true after "Accept".
struct TAbrasionFissionRestoreDlg : RegionRowsDlg {
    TAbrasionFissionRestoreDlg(Host host, const AF_FissileRegion::Previous& previous);
};
