#pragma once

#include "plotdata/plot.h"

struct PlotTypeChoice;
struct PlotTypeRange;

// The momentum distribution of the setting fragment by the convolution model, beside the Gaussian of the same area.
Plot MakeMomentumDistributionPlot();

// One characteristic of the model (range.method, a line of ConvolutionCharacteristicNames) for all known nuclei of some
// chains.
Plot MakeConvolutionAnalysisPlot(const PlotTypeChoice& choice, const PlotTypeRange& range);
