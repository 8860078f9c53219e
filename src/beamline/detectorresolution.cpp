#include "beamline/detectorresolution.h"

#include "beamline/blocks/block_compound.h"
#include "nucdata/proj.h"
#include "platform/options.h"

#include <algorithm>
#include <cmath>

double EnergyResolution(const Compound& detector, double energy_MeV)
{
    const double resolution = detector.GetResolutionE();
    return detector.GetResolutionMode() == 1 ? resolution : 0.01 * resolution * energy_MeV;
}

double TimeResolution(const BLOCK& start, const BLOCK& stop)
{
    const auto of = [](const BLOCK& detector) {
        return detector.IsMaterialBlock() ? static_cast<const BLOCK_Compound&>(detector).material.GetResolutionCoef0()
                                          : 0;
    };
    const double first = Settings().plots.acquisitionStart != 0 ? Projectile().bunchWidth_ns / 2.36 : of(start);
    return std::max(std::hypot(first, of(stop)), 0.001);
}
