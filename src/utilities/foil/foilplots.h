#pragma once

#include "plotdata/plot.h"
#include "utilities/foil/foilpulses.h"

// Lifetime and temperature against the current density, at full power, for five common beams and the present one.
Plot MakeRadiationDamagePlot(const FoilSetup& setup, const FoilResults& results);
// The thickness in time, and the lifetime against emissivity and current density.
Plot MakeStationarySublimationPlot(const FoilSetup& setup, const FoilResults& results);
Plot MakePulsedSublimationPlot(const FoilSetup& setup, const FoilResults& results, FoilHistory history);
