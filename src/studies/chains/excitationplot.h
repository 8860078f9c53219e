#pragma once

#include "plotdata/chains/plottype.h"
#include "plotdata/plot.h"

struct ExcitationFunction;

// Of the beam on the main element of the target.

FusionPlotChoice ProposeFusionEnergies();    // from below the barrier to far above it, in the centre of mass

Plot MakeExcitationFunctionPlot(const ExcitationFunction& function, const FusionPlotChoice& choice);
