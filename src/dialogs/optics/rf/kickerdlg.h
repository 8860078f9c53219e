#pragma once

#include "dialogs/optics/rf/rfblockdlg.h"

class BLOCK_Kicker;

// RF separator: where it puts the setting fragment, how it is tuned, and the way to its optimisation.
class TKickerDlg : public TRFBlockDlg {
public:
    enum {
        Dispersion = 598, SlitCentre = 2800, SlitSize = 2801, FindPosition = 2808, FindPhase = 2809,
        FirstPosition = 2821, AutoSetSlits = 2831, Horizontal = 17488, Vertical = 17489, ElectrodeGap = 18552
    };
    TKickerDlg(Host host, BLOCK_Kicker& block);

private:
    QWidget* GeometryBox();
    QWidget* TuningBox();
    QWidget* TableBox();
    void UpdateControls() override;
    void KeepSlits() override;
    void CmOptimization();

    BLOCK_Kicker& separator;
};
