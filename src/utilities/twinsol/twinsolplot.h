#pragma once

#include "plotdata/plot.h"

class o_solenoid;
struct TwinsolResults;
struct TwinsolSettings;

// The sets that the options select, at least one, along the axis: six panes.
Plot MakeTwinsolPlot(const TwinsolSettings& settings, const TwinsolResults& results);

// Coil, body and electrode of one solenoid in a section through its axis.
Plot MakeSolenoidScheme(const o_solenoid& solenoid);
