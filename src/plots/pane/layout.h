#pragma once

#include "plotdata/drawing/maptexts.h"
#include "plotdata/drawing/ticks.h"
#include "plotdata/plot.h"

#include <QFont>
#include <QRectF>

// Where everything of a plot stands, for the painters and for the mouse alike. Margins follow from the measured texts.

enum class Medium { Screen, Paper };

// What a painting takes from its window.
struct PlotLook {
    static constexpr int UsualTextUnit = 35;

    Medium medium = Medium::Screen;
    int textUnit = UsualTextUnit;    // 10 to 70
    std::string caption = {};        // of the program window: it names the document
    bool drawingGate = false;        // the last line tells how
};

struct AxisNumber {
    QRectF place;
    std::string text;
};

// Lines of text on a ground.
struct TextBox {
    QRectF place;
    std::vector<RateLine> lines;
    Colour ground = PlotColour::White, border = PlotColour::Black;
    bool leftAligned = false;    // all but the first line
};

// Rectangles are empty for what a pane does not have.
struct PaneLayout {
    QPointF ToPoint(double xFraction, double yFraction) const;    // far points are brought near enough to paint
    QPointF ToPoint(const PlotAxes& axes, double x, double y) const;
    QRectF ToRect(const PlotAxes& axes, double x, double halfWidth, double y, double halfHeight) const;
    cPoint ToFractions(QPointF point) const;
    cPoint ToValues(const PlotAxes& axes, QPointF point) const;    // a point outside counts at the edge

    Medium medium = Medium::Screen;
    double unit = 1;    // of lines, ticks and symbols
    QFont titleFont, numberFont, labelFont, smallFont;

    QRectF frame;    // empty: the pane is hidden, or has no room
    std::vector<Tick> xTicks, yTicks;
    std::vector<AxisNumber> xNumbers, yNumbers;
    QRectF xTitle, yTitle, xChannels, yChannels, title;
    QRectF button;    // opens the pane in a window of its own

    QRectF legend, chi2;    // of curves
    int legendRows = 0;
    double legendScale = 1;

    std::vector<LegendBox> colours;    // of maps, beside the frame
    QRectF colourLegend, colourUnit, raiseScale, lowerScale;
    QRectF readout;                    // its own place; without one it lies over the pane
    std::vector<TextBox> boxes;
};

struct PlotLayout {
    QFont titleFont, lineFont, smallFont;
    QRectF title, lines[3], yieldNote, summary, footer;
    QRectF runButton;    // kept free in a Monte Carlo plot
    std::vector<PaneLayout> panes;
};

PlotLayout LayOut(const Plot& plot, QRectF area, const PlotLook& look = {});

// What the cursor is on; no boxes while it is outside the frame.
std::vector<TextBox> LayOutReadout(const TMyPlot& pane, const PaneLayout& layout, QPointF cursor);

std::vector<std::string> GetYieldNote(const Plot& plot);
constexpr double LegendSampleWidth = 2.6;    // the bit of line before a legend, in heights of its font
