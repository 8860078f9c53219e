#pragma once

#include "plotdata/plot.h"

class BLOCK_Compound;
class Creglage;

// Equilibrium charges of a fragment behind a material of the line, against its energy and by all models. Both plots also
// show the energies that it really has there.

Plot MakeChargeDistributionPlot(const BLOCK_Compound& block, const Creglage& fragment);
Plot MakeAverageChargePlot(const BLOCK_Compound& block, const Creglage& fragment);
