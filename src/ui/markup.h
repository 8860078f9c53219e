#pragma once

#include <QFont>
#include <QRectF>
#include <QString>
#include <vector>

class QPainter;

// Captions in which "$" switches raised and "~" lowered text on and off. The markers themselves are not shown.
enum class MarkupClip {
    None = 0,
    Characters = 1,    // only the characters that lie inside the rectangle
    WholeText = 2      // all of it or nothing
};

// Draws the text with its top at the point and returns the x behind it. alignment: left, horizontal centre or right.
double DrawMarkupText(QPainter& painter, QPointF at, const QString& text, const QFont& font,
                      Qt::Alignment alignment = Qt::AlignLeft, MarkupClip clip = MarkupClip::None, QRectF inside = {});
double MarkupWidth(const QString& text, const QFont& font);
QString MarkupToHtml(const QString& text);    // for text windows

struct MarkupRun {
    enum Level { Normal, Raised, Lowered } level;
    QString text;
};
std::vector<MarkupRun> SplitMarkup(const QString& text);

// Parts of the name of a nucleus: "209Pb82" is "209", "Pb" and "82".
struct NuclideLabel {
    explicit NuclideLabel(const QString& text);
    QString mass, symbol, rest;
};

// The name with small, raised mass number and rest, in the shared fonts. Returns the x behind it.
double DrawNuclideLabel(QPainter& painter, QPointF at, const QString& text);
