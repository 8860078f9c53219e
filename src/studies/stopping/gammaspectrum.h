#pragma once

#include "plotdata/plot.h"

// What the gamma detector at the end of the line counts: a peak for each gamma ray of the calculated isomers, or of those
// of one nucleus, over the flat background of all fragments.
Plot MakeIsomericGammaPlot(const Celement* only = nullptr);
