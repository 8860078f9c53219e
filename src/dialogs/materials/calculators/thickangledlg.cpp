#include "dialogs/materials/calculators/thickangledlg.h"

#include "nucdata/kinematics.h"

#include <QtWidgets>

static constexpr int AlongBeam = ThicknessUnit::MicronPath;

TThickAngleDlg::TThickAngleDlg(Host host, Ctarget& material)
    : Dialog(host, "Calculation of Angle"), normal(material.GetThicknessInUnit(material.GetUnit() & ~AlongBeam)),
      effective(material.GetEntryForMode())
{
    const std::string unit = material.GetUnitName();
    Arrange({{Radio(TypeNormal, "Thickness at 0 degrees"), Edit(Normal, "0-9.eE-", 12), Label(UnitName, unit.c_str())},
             {Radio(TypeEffective, "Thickness Effective"), Edit(Effective, "0-9.eE-", 12), unit.c_str()},
             {"Angle", Label(Angle), "degrees"}});
    Check(material.TestFlags(AlongBeam) ? TypeEffective : TypeNormal);
    SetNumber(Normal, "%.2f", normal);
    SetNumber(Effective, "%.2f", effective);
    for (int id : {TypeNormal, TypeEffective}) On(id, &TThickAngleDlg::CmChoice);
    On(Normal, [this] { normal = Number(Normal), Compute(); });
    On(Effective, [this] { effective = Number(Effective), Compute(); });
    CmChoice();
    Compute();

    Store([this, &material] {
        const bool alongBeam = IsChecked(TypeEffective);
        material.SetAngle(angle_deg);
        material.SetThickness(alongBeam ? effective : normal,
                              (material.GetUnit() & ~AlongBeam) | (alongBeam ? AlongBeam : 0));
    });
}

void TThickAngleDlg::CmChoice()
{
    SetReadOnly(Normal, !IsChecked(TypeNormal));
    SetReadOnly(Effective, !IsChecked(TypeEffective));
    Control(IsChecked(TypeNormal) ? Normal : Effective)->setFocus();
}

void TThickAngleDlg::Compute()
{
    angle_deg = AngleFromRatio(normal, effective);
    const bool grazing = normal > 0 && effective > 1e4 * normal;
    const bool valid = angle_deg >= 0 && !grazing;
    if (valid)
        SetNumber(Angle, "%.2f", angle_deg);
    else
        SetText(Angle, "error");
    Enable(Ok, valid);
}
