#pragma once

#include "plotdata/chains/chainplot.h"

class User;

// Production cross sections of the present mechanism along chains, summed over them or as a map, and how well the model
// meets the user's list. Nothing when the user stopped the yields of fission.
std::optional<Plot> MakeCrossSectionPlot(const PlotTypeChoice& choice, const PlotTypeRange& range,
                                         const FissionPlotChoice& fission, User& user);
