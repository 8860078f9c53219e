#pragma once

#include "plotdata/plot.h"

class Celement;

// What the evaporation model makes of a nucleus, against its excitation energy up to 600 MeV.

// Level density, its parameter and the temperature by the three models of the state density.
Plot MakeLevelDensityPlot(const Celement& nucleus);

// Widths of the channels that are switched on, and their shares.
Plot MakeDecayWidthPlot(const Celement& nucleus);
