#pragma once

#include "plotdata/plot.h"

#include <span>

class Ccalc;

// Where a calculated fragment falls in two measured quantities; NoValue when it does not reach a detector.
struct FragmentSpot {
    const Ccalc* fragment;
    double x, sigmaX, y, sigmaY;
};

bool IsShownAsPeak(const Ccalc& fragment);    // by the plot options for charge states and reactions

// A peak for each fragment that the plot options show, with its rates and its own copy of the nucleus.
PeakMap& BuildIdentificationPeaks(TMyPlot& pane, std::span<const FragmentSpot> spots);
