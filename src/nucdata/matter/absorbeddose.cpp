#include "nucdata/matter/absorbeddose.h"

#include "nucdata/compound.h"
#include "nucdata/matter/range.h"
#include "nucdata/proj.h"
#include "platform/novalue.h"

#include <cmath>
#include <numbers>

using std::numbers::pi;

double CalcDepositedPower(const Cproj& beam, const Compound& layer)
{
    if (beam.energy_MeVu == 0) return 0;
    const double kept = GetEnergyAfterMaterial(beam, beam.energy_MeVu, layer) / beam.energy_MeVu;
    return (1 - kept) * beam.GetIntensity(IntensityUnit::kW);
}

// Within the radius r lies the fraction 1 - exp(-r2 / 2 sigma2).
BeamSpot BeamSpot::Gaussian(double sigma_mm, double fraction)
{
    return {pi * sigma_mm * sigma_mm * -2 * std::log1p(-fraction), fraction};
}

BeamSpot BeamSpot::Ellipse(double halfWidth_mm, double halfHeight_mm) { return {pi * halfWidth_mm * halfHeight_mm}; }

BeamSpot BeamSpot::Rectangle(double halfWidth_mm, double halfHeight_mm) { return {4 * halfWidth_mm * halfHeight_mm}; }

double CalcAbsorbedDose(const Compound& layer, double power_kW, const BeamSpot& spot, double time_h)
{
    if (!(layer.GetEntry3() > 0 && spot.area_mm2 > 0)) return NoValue;
    const double mass_kg = 1e-6 * layer.GetEntry3() * 0.01 * spot.area_mm2;
    return 1000 * power_kW * spot.fraction * 3600 * time_h / mass_kg;
}
