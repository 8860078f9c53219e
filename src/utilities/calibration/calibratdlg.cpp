#include "utilities/calibration/calibratdlg.h"

#include "nucdata/compound.h"
#include "nucdata/proj.h"
#include "nucdata/reglage.h"
#include "nucdata/targetmaterial.h"
#include "platform/novalue.h"
#include "platform/text.h"
#include "transport/chargestates.h"
#include "transport/transmission.h"
#include "ui/windowtools.h"

#include <QtWidgets>

TCalibratDlg::TCalibratDlg(Host host) : Dialog(host, "Calibration")
{
    CurrentNucleus().SetBare(Projectile());
    TakeChargesOfLine(CurrentNucleus());
    const auto chargeRow = [this](int id) {
        Row row = {"Charge state of the beam", Edit(id, Digits, 3), "after target"};
        SetText(id, Format("%02i", CurrentNucleus().GetCharge(0)));
        On(id, &TCalibratDlg::Recalculate);
        return row;
    };
    Arrange({{Group("Beam Energy     from Brho1 && Beam charge state",
                    {chargeRow(EnergyCharge), {"Beam Energy before target", Label(Energy), "MeV/u"}})},
             {Group("Target Thickness     from Brho1 && Beam charge state",
                    {chargeRow(ThicknessCharge), {"Target Thickness", Label(ThicknessByMass), "mg/cm2"},
                     {"along the beam", Label(ThicknessByLength), "micron"}})}},
            QDialogButtonBox::Close | QDialogButtonBox::Help);
    SetText(Cancel, "Quit");
    NoDefaultButton(this);
    OnHelp(18862);
    Recalculate();
}

void TCalibratDlg::Recalculate()
{
    const int Z = Projectile().GetZ(), forEnergy = int(Number(EnergyCharge)), forThickness = int(Number(ThicknessCharge));
    const std::string outOfRange = Format("0<q<%d", Z);
    SetText(Energy, forEnergy < 1 || forEnergy > Z ? outOfRange : ValueText("%.3f", CalcEnergyFromBrho(forEnergy)));
    if (forThickness < 1 || forThickness > Z) {
        SetText(ThicknessByMass, outOfRange);
        SetText(ThicknessByLength, "Error");
        return;
    }
    const double thickness = CalcMaxEnergyFromBrho(forThickness);
    SetText(ThicknessByMass, ValueText("%.3f", thickness));
    SetText(ThicknessByLength, ValueText("%.3f", HasValue(thickness) ? 10 * thickness / TargetMaterial().GetDensity() : NoValue));
}
