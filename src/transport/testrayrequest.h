#pragma once

#include "beamline/optics/testrays.h"
#include "transport/calculatednucleus.h"

// Test rays that start as a calculated nucleus leaves the target. It must outlive the request.
inline TestRayRequest MakeTestRayRequest(const Ccalc& nucleus)
{
    TestRayRequest request;
    request.ion = &nucleus;
    request.mode = nucleus.GetMechanism();
    request.energy_MeVu = nucleus.Get(ColEnergyAfterTarget);
    request.width_MeVu = nucleus.Get(ColEnergyDeviation);
    return request;
}
