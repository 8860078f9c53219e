#pragma once

#include "plots/pane/layout.h"

class QPainter;

// All that screen, picture files and paper run. It changes nothing, and is dark on white in every theme.
// The readout is left to the window.
PlotLayout PaintPlot(QPainter& painter, QRectF area, const Plot& plot, const PlotLook& look = {});

void PaintGate(QPainter& painter, const TMyPlot& pane, const PaneLayout& layout);
void PaintTextBox(QPainter& painter, const TextBox& box, const QFont& font);
