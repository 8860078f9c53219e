#pragma once

#include "plotdata/plot.h"

// Of what is in view, or inside the gate, onto an axis.
enum class Projection { WindowX = 0, WindowY = 1, ContourX = 2, ContourY = 3 };

// A point at the centre of each bin. A density stays one, per unit of the axis that is left.
// Nothing for a pane without bins or cells, or without the gate.
std::optional<Curve> Project(const TMyPlot& pane, Projection which);

std::optional<Plot> MakeProjectionPlot(const Plot& plot, Projection which);    // of the first pane
