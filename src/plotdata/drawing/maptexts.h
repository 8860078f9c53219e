#pragma once

#include "plotdata/plot.h"

// What is written in and beside a pane.

// The colour legend, from the lowest level up; empty for curves.
struct LegendBox {
    Colour colour;
    std::string text;
};
std::vector<LegendBox> MakeColourLegend(const TMyPlot& pane);
std::string GetValueUnit(const TMyPlot& pane);    // of what the colours of a map show; "" for none
bool HasScaleArrows(const TMyPlot& pane);    // the user can shift the levels

// What is under the cursor, at these data values.
std::vector<RateLine> MakeReadout(const TMyPlot& pane, double x, double y);

std::vector<RateLine> MakeContourLines(const TMyPlot& pane);    // statistics of a closed gate; empty without one
std::vector<RateLine> MakeWindowSumLines(const TMyPlot& pane);    // of a spectrum

std::string MakeCellValueText(const CellMap& map, const MapCell& cell, const std::string& unit);
std::string GetPaneTitle(const TMyPlot& pane);
