#pragma once

#include "plotdata/plot.h"

class BLOCK_Compound;
struct RunMonitor;

// Where ions stop in the block; the area of a curve is their rate. Of the calculated nuclei, or the entries of the
// current one where the plots are of one isotope, the count that stops there most.
// Nothing when the user stopped it.
std::optional<Plot> MakeRangeDistributionPlot(BLOCK_Compound& block, int count, RunMonitor& monitor);
