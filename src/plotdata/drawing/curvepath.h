#pragma once

#include "plotdata/contents/curveset.h"
#include "plotdata/contour.h"

#include <vector>

// The line of a curve as it is drawn: in fractions of the frame, cut at its edges, in pieces.
using PathPiece = std::vector<cPoint>;
std::vector<PathPiece> TraceCurve(const Curve& curve, CurveMethod method, const PlotAxes& axes);

// Straight lines from corner to corner, given in data values.
std::vector<PathPiece> TracePolygon(const std::vector<cPoint>& corners, const PlotAxes& axes);

// Keeps the first, the lowest, the highest and the last point of each of so many columns: the same picture, faster.
void ThinToColumns(PathPiece& piece, int columns);
