#pragma once

#include "plotdata/plot.h"

struct GammaDetector;

Plot MakeGammaEfficiencyPlot(const GammaDetector& detector);    // the total efficiency up to 4 MeV
