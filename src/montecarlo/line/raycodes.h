#pragma once

#include "beamline/losscounters.h"
#include "montecarlo/matter/raylayer.h"

// What became of a ray.
namespace RayCode {
enum : int {
    Arrived = 1,
    NotPrepared = -1,
    // target and stripper
    TargetSlits = -5,
    BeamInTarget = -52, FragmentInTarget = -53, FragmentInStripper = -54, NoProductInTarget = -56,
    BeamBeforeStripper = -72, BeamInStripper = -73, StripperProduct = -74, NoProductInStripper = -76,
    PrimaryInTarget = -82, PrimaryInStripper = -83,
    NoEnergyAtStart = -96,
    // the line
    Acceptance = -7, OpticSlits = -8, MaterialSlits = -9, NoEnergy = -10, InMaterial = -23, Optics = -34,
    GasAcceptance = -17, GasSlits = -18, InGas = -22, GasOptics = -33,
    Aperture = -174, OtherCharge = -341, Decayed = -11,
    // minus the number of the gate, from 0
    OutsideGate = -120, InsideGate = -130,
    // input rays
    NoMoreRays = -910
};
}

// Counts the loss and returns the code.
inline int LoseRay(LossCounters& counters, int reason, int code)
{
    counters.CountLoss(reason);
    return code;
}

constexpr int GetLossReason(RayLayer::Fate fate)
{
    return fate == RayLayer::Fate::Reacts ? LossCounters::Reaction : LossCounters::Stopped;
}
