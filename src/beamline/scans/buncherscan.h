#pragma once

// What phase and voltage of an RF buncher do to the energy spread of the setting fragment. The block stays as it is.

#include "plotdata/plot.h"

#include <array>

class BLOCK_Buncher;
struct RFArrival;
struct RunMonitor;

// Measures of the spread, by BLOCK_Buncher::tuningMode: of three or five ions, about the central one or their mean.
inline constexpr const char* BuncherCriterionNames[4] = {"d3", "d3m", "d5", "d5m"};

// The phase (deg) of the smallest spread. One that stops an ion is no candidate; NoValue when all do.
double FindBuncherPhase(BLOCK_Buncher& buncher, const RFArrival& arrival);

// Final energies and spreads against the phase; energy and voltage along the gap.
Plot MakeBuncherPlot(BLOCK_Buncher& buncher, const RFArrival& arrival);

// The spread against phase and voltage, up to three times the present one.
Plot MakeBuncherMap(BLOCK_Buncher& buncher, const RFArrival& arrival, RunMonitor& monitor);
