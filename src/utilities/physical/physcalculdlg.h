#pragma once

#include "utilities/physical/blockcombo.h"
#include "utilities/physical/ionfigures.h"
#include "windows/choosers/cnsdlg.h"

// "Physical calculator": one quantity of an ion is typed, and all others follow. Modeless.
class TPhysCalculDlg : public TCN1Dlg {
public:
    enum {
        InputChoice = 100, InputCell = 120, InputUnit = 140,    // + IonInput
        RangeButton = 160, RangeMaterial, LayerButton, LayerMaterial, RestEnergy, IonMass, EquilibriumGroup, BlockList, Print,
        Loss = 170, EnergyStraggling, AngularStraggling, LateralSpread, BareBrho, EquilibriumThickness, MeanCharge, ChargeWidth,
        RangeStraggling = 180, RestThickness = 182,             // by mass, + 1 by length; + 10 their units
        Method = 200, ChargeWarning = 210
    };
    static double& LastBrho();    // Tm, of this document

    explicit TPhysCalculDlg(Host host);
    void accept() override { CheckNucleus(); }
    void done(int result) override;

private:
    void OnNucleusValid() override { Recalculate(); }
    void OnNucleusInvalid() override { Recalculate(); }
    void OnNewNucleus() override;
    Row InputRow(int input);
    Row ResultRow(int id, const char* label, const char* unit);
    QWidget* RangeBox();
    QWidget* LayerBox();
    QWidget* BlockTable();

    void SelectInput(int input);
    double ReadEnergy();
    void Recalculate();
    void ShowMatter(const IonFigures& figures);
    void UpdateBlockTable(double energy_MeVu);
    void EditBlockMaterial();

    IonAndMatter given;
    BlockCombo after{*this, InputCell + int(IonInput::AfterBlock)};
    int active = IonInput::Brho;
    double brho_Tm = LastBrho();
};
