#include "plots/pane/text.h"

#include "ui/markup.h"
#include "ui/picture.h"

#include <QtWidgets>

QFont PlotFont(double size, bool bold)
{
    QFont font(QStringList{"Arial", "Liberation Sans", "Nimbus Sans", "Helvetica"});
    font.setStyleHint(QFont::SansSerif);
    font.setHintingPreference(QFont::PreferVerticalHinting);    // the same widths on the screen and on paper
    font.setPixelSize(std::max(qRound(size), 4));
    font.setBold(bold);
    return font;
}

double LineHeight(const QFont& font) { return std::ceil(1.2 * font.pixelSize()); }

double TextWidth(const std::string& text, const QFont& font)
{
    return text.empty() ? 0 : MarkupWidth(QString::fromStdString(text), font);
}

void DrawFitted(QPainter& painter, QRectF place, const std::string& text, const QFont& font, Colour colour,
                Qt::Alignment alignment)
{
    const double width = TextWidth(text, font);
    if (width <= 0 || place.width() <= 0 || place.height() <= 0) return;
    // Letters are first made narrower, by a fifth at most, then lower.
    const double high = std::min({1., place.height() / font.pixelSize(), 1.25 * place.width() / width});
    const double wide = std::min(high, place.width() / width);
    const double x = alignment & Qt::AlignLeft    ? place.left()
                     : alignment & Qt::AlignRight ? place.right()
                                                  : place.center().x();
    const double top = 0.35 * font.pixelSize() - QFontMetricsF(font).ascent();    // capitals stand in the middle

    const QTransform before = painter.transform();
    painter.translate(x, place.center().y());
    if (wide < 0.999) painter.scale(wide, high);
    painter.setPen(ToColor(colour));
    DrawMarkupText(painter, {0, top}, QString::fromStdString(text), font, alignment);
    painter.setTransform(before);
}

Colour GetReadableColour(Colour ground)
{
    return qGray(ToColor(ground).rgb()) > 160 ? PlotColour::Black : PlotColour::White;
}

void PaintVeil(QPainter& painter, QRectF place) { painter.fillRect(place, QColor(255, 255, 255, 190)); }

bool LabelPlacer::Place(QRectF& label)
{
    label.setWidth(std::min(label.width(), frame.width()));
    if (label.height() > frame.height()) return false;
    label.moveLeft(std::max(frame.left(), std::min(label.left(), frame.right() - label.width())));
    label.moveTop(std::max(frame.top(), std::min(label.top(), frame.bottom() - label.height())));
    for (double lines : {0., -0.5, -1., 0.5, 1., -1.5, -2.}) {
        const QRectF moved = label.translated(0, lines * label.height()), inner = moved.adjusted(0, 0.5, 0, -0.5);
        if (inner.top() < frame.top() || inner.bottom() > frame.bottom()) continue;
        if (std::ranges::any_of(taken, [&](const QRectF& other) { return other.intersects(inner); })) continue;
        taken.push_back(label = moved);
        return true;
    }
    return false;
}
