#pragma once

#include "plots/pane/layout.h"

// The part of LayOut that divides the area of one pane. Fonts and ticks are already in the layout.

struct PaneRole {
    bool alone;           // the only pane: it has room for readout and gate statistics, and no button
    bool colourLegend;
};

double MeasureLeftMargin(const PaneLayout& layout);
void LayOutPane(PaneLayout& layout, const TMyPlot& pane, QRectF area, double leftMargin, PaneRole role);
