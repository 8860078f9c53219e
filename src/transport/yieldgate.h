#pragma once

#include <vector>

class BLOCK;

// Plots of a block can be scaled with the yields behind a block further down, the yield gate of the plot options.

std::vector<BLOCK*> ListYieldGateBlocks();    // to choose from: behind the stripper, enabled, no fitting constraints
BLOCK* GetYieldGateBlock(const BLOCK* block);    // null when none is in use, or when it is not downstream of this block
