#pragma once

#include "plotdata/drawing/curvepath.h"
#include "plotdata/drawing/raster.h"
#include "plots/pane/layout.h"

class QPainter;

// The painters of a pane; PaintPlot calls them in this order.

void PaintAxes(QPainter& painter, const TMyPlot& pane, const PaneLayout& layout);    // with blocks and grid lines

// One for each content, clipped to the frame.
void PaintContent(QPainter& painter, const CurveSet& set, const TMyPlot& pane, const PaneLayout& layout);
void PaintContent(QPainter& painter, const CellMap& map, const TMyPlot& pane, const PaneLayout& layout);
void PaintContent(QPainter& painter, const PeakMap& map, const TMyPlot& pane, const PaneLayout& layout);
void PaintContent(QPainter& painter, const CountGrid& grid, const TMyPlot& pane, const PaneLayout& layout);

void PaintFrame(QPainter& painter, const TMyPlot& pane, const PaneLayout& layout);    // with markers and ticks
void PaintCurveLegends(QPainter& painter, const CurveSet& set, const TMyPlot& pane, const PaneLayout& layout);
void PaintColourLegend(QPainter& painter, const TMyPlot& pane, const PaneLayout& layout);

// What they share.
void PaintPath(QPainter& painter, const std::vector<PathPiece>& path, const PaneLayout& layout);
double GetPixelsPerUnit(const QPainter& painter);    // of the device
int GetLineThickness(const TMyPlot& pane);
