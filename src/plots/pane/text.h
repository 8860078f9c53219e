#pragma once

#include "plotdata/colour.h"

#include <QFont>
#include <QRectF>
#include <string>
#include <vector>

class QPainter;

// Texts of plots, with their raised and lowered parts. None is ever cut: what does not fit is made smaller.

QFont PlotFont(double size, bool bold = false);    // in painter units
double LineHeight(const QFont& font);
double TextWidth(const std::string& text, const QFont& font);

// In the vertical middle of the place.
void DrawFitted(QPainter& painter, QRectF place, const std::string& text, const QFont& font, Colour colour,
                Qt::Alignment alignment = Qt::AlignHCenter);

Colour GetReadableColour(Colour ground);    // white, or black on a pale ground

// Lets lines and colours pass faintly behind a text.
void PaintVeil(QPainter& painter, QRectF place);

// Finds places for labels in a frame so that none lies on another.
class LabelPlacer {
public:
    explicit LabelPlacer(QRectF frame) : frame(frame) {}
    void Block(QRectF place) { taken.push_back(place); }
    // Moves the label into the frame and, if need be, some lines up or down. False: there is no room near by.
    bool Place(QRectF& label);

private:
    QRectF frame;
    std::vector<QRectF> taken;
};
