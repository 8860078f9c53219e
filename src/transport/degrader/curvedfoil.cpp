#include "transport/degrader/curvedfoil.h"

#include <algorithm>
#include <cmath>

bool CalcCurvedFoil(CurvedProfileBase& profile, const BLOCK_Wedge_Dlg& data, double angle_mrad)
{
    distribution& thickness = *profile.thickness;
    const double perMicron_mgcm2 = 0.1 * data.wedge.material.GetDensity();
    for (int i = 0; i <= thickness.GetLastIndex(); ++i)
        thickness.SetValueAt(i, data.CalcThicknessAt(thickness.GetBinX(i), angle_mrad) / perMicron_mgcm2);
    profile.angle_mrad = angle_mrad;
    profile.e0_um = std::min(thickness.GetFirstValue(), thickness.GetLastValue());
    if (!(profile.e0_um > 0)) return false;
    BendFoil(profile, profile.e0_um);
    return true;
}

void BendFoil(CurvedProfileBase& profile, double foil_um)
{
    const distribution& thickness = *profile.thickness;
    distribution &slope = *profile.tangent, &height = *profile.height;
    const int n = thickness.GetLastIndex();
    for (int i = 0; i <= n; ++i) {
        const double secant = std::max(thickness.GetValueAt(i) / foil_um, 1.0);
        slope.SetBin(i, std::sqrt(secant * secant - 1));
    }
    const int step = thickness.GetLastValue() < thickness.GetFirstValue() ? -1 : 1;
    int i = step > 0 ? 0 : n;
    height.SetBin(i, profile.h_mm = 0);
    for (int k = 0; k < n; ++k, i += step) {
        profile.h_mm += thickness.GetBinWidth() * (slope.GetValueAt(i) + slope.GetValueAt(i + step)) / 2;
        height.SetBin(i + step, profile.h_mm);
    }
}
