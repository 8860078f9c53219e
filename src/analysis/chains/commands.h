#pragma once

#include "ui/commands.h"

// The plots over the chart of nuclides: systematics, cross sections, results, nuclear data and rates of facilities.
// prepareNuclei calculates the setting fragment where there are no results; below 0: nothing arrives.
void BindChainPlots(Host host, std::function<int(bool allIsotopes)> prepareNuclei);

void PlotFissionDistributions(Host host);    // for a fission mechanism: energies and emitted nucleons of its fragments

// Behind the button "Plot" of the two calculators.
void PlotAlphaHalfLifeMap(Host host);
void PlotFissionHalfLifeMap(Host host);
