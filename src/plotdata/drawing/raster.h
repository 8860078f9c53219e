#pragma once

#include "plotdata/contents/countgrid.h"

#include <cstdint>
#include <vector>

// The frame as pixels, row by row from the top: 0 where there is nothing, else the colour level plus 1.
using LevelRaster = std::vector<uint8_t>;

// Where bins are smaller than pixels a pixel shows the largest of them, so single events stay visible.
LevelRaster RasterGrid(const CountGrid& grid, const PlotAxes& axes, int width, int height);
// The intensity of the strongest peak, within one sigma of each.
LevelRaster RasterPeaks(const PeakMap& map, const PlotAxes& axes, int width, int height);

// The bins that lie wholly in view: first to end, without the end. Only they are drawn, summed and projected.
struct BinSpan {
    int first, end;
};
BinSpan FindColumnsInView(const CountGrid& grid, const PlotAxis& x);
BinSpan FindRowsInView(const CountGrid& grid, const PlotAxis& y);
double SumInView(const CountGrid& grid, const PlotAxes& axes);
