#pragma once

#include "plotdata/plot.h"

struct PlotTypeChoice;

// The velocity of fragments over that of the beam by all models: along one chain of nuclei, and for the setting
// fragment against the energy of the beam.
Plot MakeVelocityPlot(const PlotTypeChoice& choice, int chainValue);
