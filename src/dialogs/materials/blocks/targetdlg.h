#pragma once

#include "dialogs/materials/thicknessdlg.h"

// The stripper behind the target.
class TStripperDlg : public TThicknessDlg {
public:
    TStripperDlg(Host host, BLOCK_Compound_CS& block);
};

// The production target, with what it does to the beam. Also the base of the dialogs of materials with slits.
class TTargetDlg : public TThicknessDlg {
public:
    enum { Slits = 18590, AbsorbedDose = 3637, RangeRatio = 8227, DepositedPower = 8232 };
    TTargetDlg(Host host, BLOCK_Compound_CS& block);

protected:
    TTargetDlg(Host host, BLOCK_Compound_CS& block, Mode mode) : TThicknessDlg(host, block, mode) {}
    QList<Row> TargetRows();
    QWidget* SlitsButton();
    void ShowRangeRatio(const Celement& ion, double energy_MeVu);
    void UpdateDerivedValues() override;
};

// For the mechanisms in which the beam reacts with one element of the target.
class TTargetFusionDlg : public TTargetDlg {
public:
    enum { MainIngredient = 3601, MainHeading = 8230, MainNote = 8231 };    // the first + row
    TTargetFusionDlg(Host host, BLOCK_Compound_CS& block);

private:
    void UpdateDerivedValues() override;
};
