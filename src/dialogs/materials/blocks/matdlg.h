#pragma once

#include "dialogs/materials/blocks/targetdlg.h"

class BLOCK_M;

// Base of the dialogs of matter anywhere along the spectrometer.
class TThicknessBlockDlg : public TTargetDlg {
public:
    enum { ProductionTarget = 8228, GeneralSettings = 18592, SetSpectrometer = 8226 };

protected:
    using TTargetDlg::TTargetDlg;
    QList<Row> BlockRows(const QList<QWidget*>& buttons);    // with the dialog's own buttons
    void StartBlock();                                       // in place of Start()

private:
    void CmSetSpectrometer();
};

// A material or detector; or a Faraday cup, whose thickness does not matter.
class TMatDlg : public TThicknessBlockDlg {
public:
    enum { Calibrations = 18521 };
    TMatDlg(Host host, BLOCK_M& block);

private:
    void UpdateSlitButton() { Enable(Slits, !IsChecked(ProductionTarget)); }
};
