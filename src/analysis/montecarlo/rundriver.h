#pragma once

#include "montecarlo/run/runsetup.h"
#include "ui/commands.h"

class TGraph;

// Checks the request, opens its plot and starts the rays. With an earlier plot of the same kind they are added to that
// one. Returns the window; null when the run was refused, and the user was told why.
TGraph* StartTransmissionRun(Host host, MonteCarloRequest request, TGraph* addTo = nullptr);
