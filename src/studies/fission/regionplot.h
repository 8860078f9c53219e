#pragma once

#include "plotdata/plot.h"

class AF_FissileRegion;

// The fission cross section by excitation energy, as the last estimate of the regions found it.
Plot MakeFissionRegionPlot(const AF_FissileRegion& regions);
