#include "nucdata/target.h"

#include "nucdata/kinematics.h"
#include "platform/options.h"
#include "platform/text.h"

#include <algorithm>
#include <cmath>

// The usual unevenness in micron would be most of a thin foil.
static constexpr double LargestUsualDefect_percent = 5;

void Ctarget::Init(double value, int unit)
{
    const DefaultResolutions& defaults = Settings().resolutions;
    flags = 0;
    if (defaults.defectMode != 0) SetFlags(DefectInMicron);
    isDefectGiven = false;
    density_gcm3 = 0.5;
    angle_deg = 0;
    defect_percent = defaults.defectPercent;
    defect_um = defaults.defectMicron;
    givenDefect = GetLimit(IsDefectInMicrons());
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
    inMicron ? SetFlags(DefectInMicron) : ClearFlags(DefectInMicron);
    givenDefect = value;
    isDefectGiven = true;
    UpdateDefect();
}

void Ctarget::SetDefectInMicrons(bool on)
{
    if (on != IsDefectInMicrons()) SetStoredDefect(defect_percent, defect_um, on);
}

void Ctarget::SetStoredDefect(double percent, double micron, bool inMicron)
{
    const double usual_um = Settings().resolutions.defectMicron;
    const auto alike = [](double a, double b) { return std::abs(a - b) <= 1e-5 * b; };    // as they are printed
    const bool isUsual = alike(micron, usual_um) ? percent <= LargestUsualDefect_percent
                                                 : micron < usual_um && alike(percent, LargestUsualDefect_percent);
    defect_percent = percent;
    defect_um = micron;
    SetDefect(inMicron ? micron : percent, inMicron);
    if (!inMicron || !isUsual) return;
    givenDefect = usual_um;
    isDefectGiven = false;
    UpdateDefect();
}

bool Ctarget::IsDefectPossible() const
{
    if (!IsDefectInMicrons()) return GetDefect() >= 0 && GetDefect() <= 100;
    return thickness[0] == 0 || GetDefect() <= std::abs(thickness[0]);
}

void Ctarget::UpdateDefect()
{
    double percent = givenDefect;
    if (IsDefectInMicrons()) {
        const double usual_um = std::min(givenDefect, LargestUsualDefect_percent / 100 * std::abs(thickness[0]));
        const double um = isDefectGiven ? givenDefect : usual_um;
        // A layer thinner than its unevenness makes no sense: a small one then.
        const bool sound = um >= 0 && thickness[0] >= um && thickness[0] > 1e-20;
        percent = sound ? um / thickness[0] * 100 : 0.1;
    }
    if (!(percent >= 0 && percent <= 100)) percent = 1;
    for (int i = 0; i < 8; ++i) defect[i] = std::abs(percent * thickness[i] * 0.01);
    if (thickness[0] == 0) {    // it waits until the layer gets a thickness
        (IsDefectInMicrons() ? defect_um : defect_percent) = givenDefect;
        return;
    }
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
