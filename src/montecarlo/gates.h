#pragma once

#include "platform/options.h"

#include <array>
#include <string>

class BLOCK;

// Quantities of a ray that plots show and gates test, 0 to 31: position, angle, energy, time of flight, ...
namespace RayQuantity {
enum : int {
    X, AngleX, Y, AngleY, MomentumDeviation, Radial, Angle, Energy, TKE, Momentum, Brho, Erho,
    EnergyLoss, Range, Envelope, Deposition, TimeOfFlight, Length,
    Velocity, VelocityZ, VelocityX, VelocityY, VelocityXY,
    Mass, A, Z, N, Charge, Electrons, AOverQ, AMinus2Q, AMinus3Q, Count
};
constexpr bool NeedsTwoBlocks(int quantity) { return quantity == TimeOfFlight || quantity == Length; }
constexpr bool IsTakenInside(int quantity)
{
    return quantity == EnergyLoss || quantity == Range || quantity == Deposition;
}
}

// One quantity of a ray at one block; for a time of flight or a length between two blocks.
struct TransPlot_component {
    TransPlot_component(int quantity = 0);    // all three blocks are the stripper
    TransPlot_component(int quantity, BLOCK* block, BLOCK* start, BLOCK* stop)
        : quantity(quantity), block(block), start(start), stop(stop) {}

    int quantity = 0;
    bool foldWithRF = false;    // time of flight against the accelerator
    BLOCK *block, *start, *stop;

    // Labels ("M7") of the three blocks as a document holds them. ResolveBlocks finds the blocks again; a label that
    // fits none leaves the stripper.
    std::string blockLabel, startLabel, stopLabel;
    void ResolveBlocks();
};

// A window on a quantity that keeps or rejects rays.
struct o_gate {
    enum Logic { Off = 0, Inside = 1, Outside = 2 };

    double lower = -100, upper = 100;    // in the unit of the quantity
    TransPlot_component component;
    bool enabled = false;
    int logic = Off;

    bool IsEnabled() const { return enabled; }
    bool IsActive() const { return enabled && logic != Off; }
    int Validate(bool check);    // repairs references to blocks that are gone; returns the logic
};

constexpr int GateCount = 4;
std::array<o_gate, GateCount>& MonteCarloGates();
// Switches off the gates of blocks that were just deleted, before a new block can be taken for one of those.
void ReleaseGatesOfDeletedBlocks();

// Mode above 0: a fixed layout for another program. A negative mode keeps the present one.
void SetOutputMode(s_RayFileData& settings, int mode);
