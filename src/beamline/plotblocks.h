#pragma once

#include "platform/options.h"

#include <array>
#include <vector>

class BLOCK;

// The blocks that the plot options name (PlotBlocks). They name them by their places, "M7", which move with the line.

constexpr std::string PlotBlocks::*PlotBlockLabels[] = {
    &PlotBlocks::dE, &PlotBlocks::dE2, &PlotBlocks::tofStart, &PlotBlocks::tofStop, &PlotBlocks::brhoPlot,
    &PlotBlocks::wedgePlot, &PlotBlocks::x, &PlotBlocks::x2, &PlotBlocks::y, &PlotBlocks::tke, &PlotBlocks::roTilting,
    &PlotBlocks::roStopper, &PlotBlocks::roWedge};

// Keeps them on their blocks: made before a change of the line, it writes the new names at the end of its life.
class PlotBlocksFollow {
public:
    PlotBlocksFollow();
    PlotBlocksFollow(const PlotBlocksFollow&) = delete;
    PlotBlocksFollow& operator=(const PlotBlocksFollow&) = delete;
    ~PlotBlocksFollow();

private:
    std::array<const BLOCK*, std::size(PlotBlockLabels)> blocks;
    const BLOCK* yieldGate;
};

// Plots of a block can be scaled with the yields behind a block further down, the yield gate.
std::vector<BLOCK*> ListYieldGateBlocks();    // to choose from: behind the stripper, enabled, no fitting constraints
BLOCK* GetYieldGateBlock(const BLOCK* block);    // null when none is in use, or when it is not downstream of this block
