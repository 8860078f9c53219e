#pragma once

#include "beamline/optics/matrix.h"

#include <vector>

class BLOCK;
class BLOCK_Optic;

// All orders of the map of one block as a value, to be edited or read from a file before the block gets it.
struct BlockMap {
    OPTICAL_MATRIX first;
    SecondOrderMap second;
    std::vector<HighOrderElement> higher;
    bool hasSecond = false, hasHigher = false;

    BlockMap() = default;
    explicit BlockMap(const BLOCK_Optic& block);
    void PutInto(BLOCK_Optic& block) const;    // in mm; the maps of the line follow with RecalculateOptics()
    void SetUnits(OpticsUnits units);
    void ClearHigherOrders();                  // second order too
    BlockMap Behind(const BlockMap& before) const;    // the map of both together up to second order, in mm
};

// Of the enabled blocks from the target up to the entrance of this one, also behind a Faraday cup.
BlockMap GetMapBefore(const BLOCK& block);
// Of the enabled blocks from its exit to the first Faraday cup.
BlockMap GetMapAfter(const BLOCK& block);
// Rays behind such a line do not tell where they came from, so no block can be derived from a global matrix.
bool IsLineSingularBefore(const BLOCK& block);

// Whether RecalculateOptics() replaces the map of the block by one from its fields, unless a COSY file is linked.
bool IsMapCalculated(const BLOCK_Optic& block);

// The matrix L with L * before = global, all in mm. What is left of cancelling terms by rounding becomes 0.
OPTICAL_MATRIX DeriveLocalMatrix(const OPTICAL_MATRIX& global, const OPTICAL_MATRIX& before);
