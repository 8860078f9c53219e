#pragma once

#include "plotdata/plot.h"

struct ResidueResults;

// The views of a run. Which isotopes they show, and how many, is up to the options as they are now.

Plot MakeResidueYieldPlot(const ResidueResults& run);
Plot MakeActivityPlot(const ResidueResults& run);
std::optional<Plot> MakeFinalResiduesChart(const ResidueResults& run);    // nothing when no atoms are left
std::vector<std::string> MakeResidueReport(const ResidueResults& run);    // its lines, without the heading
