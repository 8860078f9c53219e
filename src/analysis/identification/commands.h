#pragma once

#include "ui/commands.h"

// The sixteen identification plots, and the peak search in measured spectra. prepareNuclei calculates what is to be
// plotted and returns how many results that are; below 1: nothing.
void BindIdentificationCommands(Host host, std::function<int(bool allIsotopes)> prepareNuclei);
