#pragma once

#include "nucdata/compound.h"
#include "platform/novalue.h"

// A path of so many mg/cm2 through the material in one of the units of thickness. NoValue stays that.
inline double ThicknessInUnit(Compound material, double path_mgcm2, int unit)
{
    if (!HasValue(path_mgcm2)) return NoValue;
    material.SetThickness(path_mgcm2, ThicknessUnit::MgCm2Path);
    return material.GetThicknessInUnit(unit);
}
