#pragma once

#include "plotdata/plot.h"

#include <optional>

struct RunMonitor;

// How the beam is excited by the field of the target nuclei, and what becomes of it. Nothing when stopped.

// At the energy of the beam: resonances, photon numbers, decay channels and their probabilities.
std::optional<Plot> PlotEMExcitation(RunMonitor& monitor);

// Against the energy of the beam: cross sections, and mean and width of the excitation energy of what fissions.
std::optional<Plot> PlotEMCrossSections(RunMonitor& monitor);
