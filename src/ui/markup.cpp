#include "ui/markup.h"

#include "ui/picture.h"

#include <QFontMetricsF>

// ---------------------------------------------------------------- raised and lowered text

std::vector<MarkupRun> SplitMarkup(const QString& text)
{
    std::vector<MarkupRun> runs;
    MarkupRun::Level level = MarkupRun::Normal;
    for (QChar c : text) {
        if (c == '$') level = level == MarkupRun::Raised ? MarkupRun::Normal : MarkupRun::Raised;
        else if (c == '~') level = level == MarkupRun::Lowered ? MarkupRun::Normal : MarkupRun::Lowered;
        else {
            if (runs.empty() || runs.back().level != level) runs.push_back({level, ""});
            runs.back().text += c;
        }
    }
    return runs;
}

static QFont SmallFont(QFont font)
{
    if (font.pixelSize() > 0) font.setPixelSize(std::max(1, qRound(font.pixelSize() * 0.75)));
    else font.setPointSizeF(font.pointSizeF() * 0.75);
    return font;
}

static double WidthOf(const std::vector<MarkupRun>& runs, const QFontMetricsF& full, const QFontMetricsF& small)
{
    double width = 0;
    for (const MarkupRun& run : runs)
        width += (run.level == MarkupRun::Normal ? full : small).horizontalAdvance(run.text);
    return width;
}

double MarkupWidth(const QString& text, const QFont& font)
{
    return WidthOf(SplitMarkup(text), QFontMetricsF(font), QFontMetricsF(SmallFont(font)));
}

double DrawMarkupText(QPainter& painter, QPointF at, const QString& text, const QFont& font, Qt::Alignment alignment,
                      MarkupClip clip, QRectF inside)
{
    const QFont smallFont = SmallFont(font);
    const QFontMetricsF full(font, painter.device()), small(smallFont, painter.device());
    const std::vector<MarkupRun> runs = SplitMarkup(text);
    const double width = WidthOf(runs, full, small);

    double x = at.x();
    if (alignment & Qt::AlignHCenter) x -= width / 2;
    if (alignment & Qt::AlignRight) x -= width;
    const double end = x + width;
    if (inside.isNull()) clip = MarkupClip::None;
    if (clip == MarkupClip::WholeText && !inside.contains(QRectF(x, at.y(), width, full.height()))) return end;

    const QFont before = painter.font();
    for (const MarkupRun& run : runs) {
        const bool normal = run.level == MarkupRun::Normal;
        const QFontMetricsF& metrics = normal ? full : small;
        painter.setFont(normal ? font : smallFont);
        double baseline = at.y() + full.ascent();
        if (run.level == MarkupRun::Raised) baseline = at.y() - 0.07 * small.height() + small.ascent();
        if (run.level == MarkupRun::Lowered) baseline = at.y() + 0.3 * full.height() + small.ascent();
        if (clip != MarkupClip::Characters) {
            painter.drawText(QPointF(x, baseline), run.text);
            x += metrics.horizontalAdvance(run.text);
            continue;
        }
        for (QChar c : run.text) {
            const double advance = metrics.horizontalAdvance(c);
            if (inside.contains(QRectF(x, baseline - metrics.ascent(), advance, metrics.height())))
                painter.drawText(QPointF(x, baseline), QString(c));
            x += advance;
        }
    }
    painter.setFont(before);
    return end;
}

QString MarkupToHtml(const QString& text)
{
    QString html;
    for (const MarkupRun& run : SplitMarkup(text)) {
        QString part = run.text.toHtmlEscaped();
        part.replace(' ', "&nbsp;");
        html += run.level == MarkupRun::Raised    ? "<sup>" + part + "</sup>"
              : run.level == MarkupRun::Lowered ? "<sub>" + part + "</sub>"
                                                : part;
    }
    return html;
}

// ---------------------------------------------------------------- names of nuclei

NuclideLabel::NuclideLabel(const QString& text)
{
    int at = 0;
    while (at < text.size() && at < 3 && text[at] <= QChar('9')) ++at;
    mass = text.left(at);
    const int symbolStart = at;
    const auto letters = [&](int i) { return i < text.size() && text[i] >= QChar('A') && i < symbolStart + 2; };
    while (letters(at)) ++at;
    // A long number may be mass and charge of a superheavy nucleus whose symbol is a number itself.
    if (mass.size() == 3 && mass.toInt() > 250) at = std::min<int>(symbolStart + 2, text.size());
    symbol = text.mid(symbolStart, at - symbolStart);
    rest = text.mid(at, 12);    // "102+..102+" at most
}

double DrawNuclideLabel(QPainter& painter, QPointF at, const QString& text)
{
    const NuclideLabel label(text);
    const QFont normalFont = SharedFont(1), smallFont = SharedFont(2);
    const QFontMetricsF normal(normalFont, painter.device()), small(smallFont, painter.device());
    const double raised = at.y() - 0.1 * normal.height() + small.ascent();
    const QFont before = painter.font();
    double x = at.x();
    const auto draw = [&](const QString& part, const QFont& font, const QFontMetricsF& metrics, double baseline) {
        painter.setFont(font);
        painter.drawText(QPointF(x, baseline), part);
        x += metrics.horizontalAdvance(part);
    };
    draw(label.mass, smallFont, small, raised);
    draw(label.symbol, normalFont, normal, at.y() + normal.ascent());
    draw(label.rest, smallFont, small, raised);
    painter.setFont(before);
    return x;
}
