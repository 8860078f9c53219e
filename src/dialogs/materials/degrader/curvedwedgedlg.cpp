#include "dialogs/materials/degrader/curvedwedgedlg.h"

#include <QtWidgets>

TCurvedWedgeDlg::TCurvedWedgeDlg(Host host, BLOCK_Wedge_Dlg& data)
    : TCurvedBaseDlg(host, data, "Wedge degrader  in  dispersive focal plane", Scanning::OnEveryChange)
{
    QList<QWidget*> buttons;
    for (int id = FixScanned; id < FixScanned + 4; ++id) {
        buttons << Button(id, "Fix");
        On(id, [=, this] {
            SetAngle(ProfileAim((id - FixScanned) % 2), GetAngleBeside(id));
            SetNumber(WedgeAngle, "%.4f", wedge.GetAngle());
        });
    }
    ArrangeWith(
        {{Group("Angle in use", {{Beside({Edit(WedgeAngle, "0-9. -", 20), "mrad", Radio(Aim, "Achromatic"),
                                          Radio(Aim + 1, "Monochromatic"), Radio(Aim + 2, "Fixed in the code")})}})}},
        buttons);
    for (int aim = 0; aim < 3; ++aim) Enable(Aim + aim, false);
    Check(Aim + int(wedge.aim));
    SetNumber(WedgeAngle, "%.4f", wedge.GetAngle());
    On(WedgeAngle, [this] { SetAngle(ProfileAim::User, Number(WedgeAngle)); });
    PlaneChanged();
}

double TCurvedWedgeDlg::GetAngleBeside(int button) const
{
    if (!scan) return NoValue;
    return (button < FixFormula ? scan->angles : formula).For(ProfileAim((button - FixScanned) % 2));
}

void TCurvedWedgeDlg::SetAngle(ProfileAim aim, double angle_mrad)
{
    wedge.aim = aim;
    wedge.SetAngle(angle_mrad);
    Check(Aim + int(aim));
}

void TCurvedWedgeDlg::UpdateProfileView()
{
    for (int id = FixScanned; id < FixScanned + 4; ++id) Enable(id, HasValue(GetAngleBeside(id)));
}
