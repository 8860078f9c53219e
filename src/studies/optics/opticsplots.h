#pragma once

#include "plotdata/plot.h"

// The optics against the length along the line, from the stripper to the first Faraday cup.

class Creglage;

// Mean and half-maximum points of the angles, positions, momentum and energy of a nucleus, as far as it comes.
Plot MakeEnvelopePlot(const Creglage& nucleus);

Plot MakeMatrixElementsPlot();    // those that the options ask for

enum class BeamSet { Primary = 1, Optimization = 2 };
Plot MakeBeamSigmasPlot(BeamSet set);
