#include "dialogs/materials/degrader/curveddlg.h"

#include "platform/text.h"
#include "plots/showplot.h"
#include "transport/degrader/curvedfoil.h"
#include "transport/degrader/degraderplots.h"

#include <QtWidgets>

TCurvedDlg::TCurvedDlg(Host host, BLOCK_Wedge_Dlg& data)
    : TProfileBaseDlg(host, data, "Curved Profile degrader  in  dispersive focal plane",
                      CurvedProfileBase::Kind::CurvedProfile, "User-defined"),
      userAngle_mrad(wedge.GetSlope())
{
    ArrangeWith(
        {ProfileBoxes({{"h", Label(Height), "mm"}, {"User-defined angle", Edit(WedgeAngle, "0-9. -", 20), "mrad"}})});
    SetNumber(WedgeAngle, "%.4f", userAngle_mrad);
    On(WedgeAngle, [this] { userAngle_mrad = Number(WedgeAngle), changed = true, UpdateProfileView(); });
    StartProfile(Mode(wedge.aim));
}

double TCurvedDlg::GetDesignAngle() const
{
    if (mode == Given) return userAngle_mrad;
    return scan ? scan->angles.For(ProfileAim(mode)) : NoValue;
}

void TCurvedDlg::UpdateProfileView()
{
    TProfileBaseDlg::UpdateProfileView();
    Enable(WedgeAngle, mode == Given);
    if (scan && !HasValue(GetDesignAngle())) Enable(Calculate, false);
    const bool calculated = mode == Current || !changed;
    SetText(Height, calculated && working.e0_um > 0 ? NumberText("%.2f", working.h_mm) : " ");
    SetText(CentralThickness, calculated ? NumberText(mode == Current ? "%.2f" : "%.3f", working.e0_um) : " ");
}

void TCurvedDlg::CmCalculate()
{
    if (wedge.GetThickness() == 0) return;
    if (!scan && (mode != Given || wedge.FindTargetBlock())) CalcWedgeAngles();    // a typed angle needs no block
    if (!HasValue(GetDesignAngle()) || !BuildWorkingGrid()) return;
    const bool possible = CalcCurvedFoil(working, data, GetDesignAngle());
    changed = false;
    UpdateProfileView();
    if (!possible) Complain(Box::Error, "Settings are wrong! \nThickness (at X=0) \nis negative.");
}

void TCurvedDlg::CmPlot() { ShowPlot(Here(), MakeCurvedProfilePlot(data, working, Text(ProfileMode))); }
