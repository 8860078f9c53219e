#pragma once

#include "plotdata/plot.h"

class BLOCK;
struct RunMonitor;

// How the calculated nuclei are spread at one block: each walks there again, and its distributions are scaled to its
// rate.
//
//     Plot plot = MakeBlockPlot({BlockPlotKind::X, FindBlockByLabel("D2")}, monitor);

// The first ten are the menus, in their order.
enum class BlockPlotKind {
    Selection = 0, Angle, X, Y, Momentum, Energy, TKE, Erho, ChargeStates, Debug,
    DebugFission, Brho, Wedge,
    MaterialX, MaterialY, MaterialMomentum, MaterialEnergy, MaterialTKE,    // what X to TKE become in matter
    DebugDelta
};
constexpr int BlockPlotKindCount = 19, BlockPlotMenuCount = 10;

struct BlockPlotRequest {
    BlockPlotKind kind;
    BLOCK* block;
    int abscissa = 0;         // of the debug plots: 0 to 5 for P, E, X, Y, AX, AY
    bool previous = false;    // they show the entrance of the block
};

// Of all calculated nuclei or, as the plot options say, of the current one. Changes nothing but their order.
Plot MakeBlockPlot(BlockPlotRequest request, RunMonitor& monitor);

// The charge states of setting fragment and beam that come through the block, calculated for this plot alone. Empty
// when there are none or the user stopped it; anyArrives tells which.
std::optional<Plot> MakeChargeStatePlot(BLOCK& block, RunMonitor& monitor, bool* anyArrives = nullptr);

BLOCK* FindMenuBlock(int place);    // 0 is the target; fitting constraints have no place. Null beyond the line
