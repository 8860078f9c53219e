#pragma once

#include "plotdata/plot.h"

// The angles of the beam behind the target: the Gaussian of straggling, and the Rutherford tail of every element.
struct RutherfordPlot {
    std::optional<Plot> plot;
    std::string problem;     // why there is none
    double tailShare = 0;    // of the ions
};

RutherfordPlot MakeRutherfordPlot();
