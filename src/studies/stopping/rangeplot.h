#pragma once

#include "plotdata/plot.h"

class BLOCK_Compound;
struct RunMonitor;

// Where the first so many of the calculated nuclei stop in the block; the area of a curve is the rate of those that do.
// Nothing when the user stopped it.
std::optional<Plot> MakeRangeDistributionPlot(BLOCK_Compound& block, int count, RunMonitor& monitor);
