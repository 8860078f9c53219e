#pragma once

#include "dialogs/optics/rf/rfblockdlg.h"

class BLOCK_Buncher;

// RF buncher: the energies behind it, and the phase and voltage that make their spread smallest.
class TBuncherDlg : public TRFBlockDlg {
public:
    enum { CalculatedFactorChoice = 2834, OwnFactorChoice, CalculatedFactor, OwnFactor, Criterion = 2842 };
    TBuncherDlg(Host host, BLOCK_Buncher& block);

private:
    QWidget* GeometryBox();
    QWidget* TransitFactorBox();
    QWidget* TableBox();
    void UpdateControls() override;
    void CalcFromSettingFragment() override;
    void CmPhaseVoltageOptimization();

    BLOCK_Buncher& buncher;
};
