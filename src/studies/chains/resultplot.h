#pragma once

#include "plotdata/chains/chainplot.h"

// One column of the results, that of range.method, for the nuclei that are calculated already.
Plot MakeResultColumnPlot(const PlotTypeChoice& choice, const PlotTypeRange& range);
