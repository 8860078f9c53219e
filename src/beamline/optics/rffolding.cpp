/*
 * Folds a flight time into one RF period and can move it up by whole periods; a missing time, or a
 * period of 0, leaves it as it is.
 */
#include "beamline/optics/rffolding.h"

#include "nucdata/proj.h"
#include "platform/novalue.h"
#include "platform/options.h"

#include <algorithm>
#include <cmath>

RfFolding RfFolding::OfBeam()
{
    return {1000 / std::max(Projectile().rfFrequency_MHz, 1e-6), Options().TofShift,
            std::max(Settings().plots.rfDivider, 1)};
}

double RfFolding::Fold(double time_ns, int period) const
{
    if (period_ns == 0 || !HasValue(time_ns)) return time_ns;
    // With 50 ns and no shift, 120 ns is 2.4 turns and gives 20 ns, or 70 ns for period 1. The
    // floor also brings negative times into the period.
    const double turns = (time_ns + shift_ns) / period_ns;
    return (turns - std::floor(turns) + period) * period_ns;
}
