#pragma once

#include "montecarlo/gates.h"

#include <string>
#include <vector>

// Texts of the quantities of a ray, and the blocks at which they can be taken.

struct RayQuantityInfo {
    const char* label;         // "X [mm]"
    const char* shortName;
    const char* unit;
    double lowest, highest;    // the widest axis of a plot
};
extern const RayQuantityInfo RayQuantities[RayQuantity::Count];

// Fields of a ray file: the quantities, but for these.
namespace RayField {
enum : int { Length = 12, Time, EnergyLoss, Range, Reaction, CrossSection, Empty = 32, Count };
}
std::string GetRayFieldName(int field, bool inCentimetres);

// The blocks that rays meet: the stripper and all active ones behind it, up to the first Faraday cup.
std::vector<BLOCK*> ListRayBlocks();
std::vector<BLOCK*> ListRayMaterials();    // the layers among them, which start and stop a time of flight

// Two lines that tell a gate: its window, and its quantity with the place.
std::string DescribeGateWindow(const o_gate& gate);
std::string DescribeGateQuantity(const o_gate& gate);
