#pragma once

#include "dialogs/optics/opticblockdlg.h"

class BLOCK_Drift;

// A block that does not disperse: a section of beam line, a drift, a multipole or an electrostatic quadrupole.
class TDriftDlg : public TOpticBlockDlg {
public:
    enum {
        Length = 18593, BeamLine = 18594, Standard, Multipole, ElectricQuadrupole, EffectiveLength, Brho = 18600,
        ShowLength = 18602, ShowBrho, ShowField, ShowCurrent, CalculateMatrix = 18615, MultipoleSettings, EQuadSettings
    };
    TDriftDlg(Host host, BLOCK_Drift& block);

private:
    QWidget* KindBox();
    void UpdateControls() override;
    bool MayAccept() override;
    void RunElementDialog(TOpticBlockDlg&& dialog);

    BLOCK_Drift& drift;
    bool kindChanged = false;    // since the matrix was last looked at
};
