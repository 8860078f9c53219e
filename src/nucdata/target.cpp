#include "nucdata/target.h"

#include "nucdata/kinematics.h"
#include "platform/options.h"
#include "platform/text.h"

#include <algorithm>
#include <cmath>

void Ctarget::Init(double value, int unit)
{
    const DefaultResolutions& defaults = Settings().resolutions;
    flags = 0;
    SetDefectInMicrons(defaults.defectMode != 0);
    defectEnabled = true;
    density_gcm3 = 0.5;
    angle_deg = 0;
    defect_percent = defaults.defectPercent;
    defect_um = defaults.defectMicron;
    resolutionMode = defaults.energyMode != 0;
    resolution[0] = defaults.energyPercent;
    resolution[1] = defaults.energyMeV;
    resolution[2] = defaults.time;
    resolution[3] = defaults.x;
    resolution[4] = defaults.y;
    SetThickness(value, unit);
}

void Ctarget::SetThickness(double value, int unit)
{
    SetUnit(unit);
    unit = GetUnit();
    const double perMicron_mgcm2 = 0.1 * density_gcm3;
    // A layer along the beam is seen as infinitely long; the limits keep the numbers finite.
    const double path = std::max(AbsSecantDeg(angle_deg), 1e-4);
    const double inversePath = std::max(1 / path, 1e-4);

    double normal_um = value;
    if (unit & 4) normal_um *= 1000;
    if (unit & 2) normal_um *= inversePath;
    if (unit & 1) normal_um /= perMicron_mgcm2;
    thickness[0] = normal_um;
    thickness[1] = perMicron_mgcm2 * normal_um;
    thickness[2] = path * normal_um;
    thickness[3] = path * thickness[1];
    for (int i = 0; i < 4; ++i) thickness[i + 4] = 0.001 * thickness[i];
    thickness[unit] = value;    // exactly as given
    UpdateDefect();
}

void Ctarget::SetDensity(double density)
{
    density_gcm3 = density > 0 ? density : 1;
    RefreshThickness();
}

void Ctarget::SetAngle(double angle)
{
    angle_deg = angle;
    RefreshThickness();
}

void Ctarget::SetDefect(double value, bool inMicron)
{
    SetDefectInMicrons(inMicron);
    (inMicron ? defect_um : defect_percent) = value;
    UpdateDefect();
}

void Ctarget::UpdateDefect()
{
    if (!defectEnabled) return;
    double percent = defect_percent;
    if (IsDefectInMicrons()) {
        // A layer thinner than its unevenness makes no sense: a small default then.
        const bool sound = defect_um >= 0 && thickness[0] >= defect_um && thickness[0] > 1e-20;
        percent = sound ? defect_um / thickness[0] * 100 : 0.1;
    }
    if (!(percent >= 0 && percent <= 100)) percent = 1;
    for (int i = 0; i < 8; ++i) defect[i] = std::abs(percent * thickness[i] * 0.01);
    if (thickness[0] == 0) return;    // what was asked for waits until the layer gets a thickness
    defect_um = defect[0];
    defect_percent = percent;
}

void Ctarget::SetEntry(int i, double value)
{
    if (i == 0 || i == 1) resolution[i] = std::max(value, 0.0);
}

std::string Ctarget::GetUnitName(int style, int unit) const
{
    static const char* const plain[] = {"micron", "mg/cm2", "mm", "g/cm2"};
    static const char* const raised[] = {"\u00b5m", "mg/cm$2$", "mm", "g/cm$2$"};
    const int u = unit < 0 ? GetUnit() : unit;
    return (style == 1 ? raised : plain)[(u & 4) / 2 | (u & 1)];
}

std::string Ctarget::GetThicknessText(int style, int unit) const
{
    const int u = unit < 0 ? GetUnit() : unit;
    const double value = GetThicknessInUnit(u | 2);
    const std::string text = value > 100000 ? Format("%.1g", value)
                             : value > 1000 ? Format("%.1f", value)
                             : value > 0.1  ? Format("%.2f", value)
                             : value > 0    ? Format("%.2e", value)
                                            : Format("%f", value);
    return TidyNumberText(text) + " " + GetUnitName(style, u);
}
