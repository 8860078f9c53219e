#pragma once

#include "plotdata/plot.h"

struct TwinsolResults;
struct TwinsolSettings;

// The sets that the options select, at least one, along the axis: six panes.
Plot MakeTwinsolPlot(const TwinsolSettings& settings, const TwinsolResults& results);
