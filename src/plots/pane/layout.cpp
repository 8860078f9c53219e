#include "plots/pane/layout.h"

#include "plots/pane/paneareas.h"
#include "plots/pane/text.h"

#include <algorithm>

// ---------------------------------------------------------------- values and points

QPointF PaneLayout::ToPoint(double xFraction, double yFraction) const
{
    const auto near = [](double fraction) { return fraction > -1000 ? std::min(fraction, 1000.) : -1000; };
    return {frame.left() + near(xFraction) * frame.width(), frame.bottom() - near(yFraction) * frame.height()};
}

QPointF PaneLayout::ToPoint(const PlotAxes& axes, double x, double y) const
{
    return ToPoint(axes.x.ToFraction(x), axes.y.ToFraction(y));
}

QRectF PaneLayout::ToRect(const PlotAxes& axes, double x, double halfWidth, double y, double halfHeight) const
{
    return QRectF(ToPoint(axes, x - halfWidth, y + halfHeight), ToPoint(axes, x + halfWidth, y - halfHeight))
        .normalized();
}

cPoint PaneLayout::ToFractions(QPointF point) const
{
    return {(point.x() - frame.left()) / frame.width(), (frame.bottom() - point.y()) / frame.height()};
}

cPoint PaneLayout::ToValues(const PlotAxes& axes, QPointF point) const
{
    const auto [x, y] = ToFractions(point);
    return {axes.x.FromFraction(std::clamp(x, 0., 1.)), axes.y.FromFraction(std::clamp(y, 0., 1.))};
}

// ---------------------------------------------------------------- the texts above and below the panes

std::vector<std::string> GetYieldNote(const Plot& plot)
{
    // The ellipses of an identification plot show the rates at the end of the line.
    const bool ellipses = !plot.panes.empty() && std::holds_alternative<PeakMap>(plot.panes.front().content);
    if (plot.blockLabel.empty() || (plot.kind == PlotKind::Identification && ellipses)) return {};
    return {"Yield values", "correspond to", '"' + plot.blockLabel + '"', "block!"};
}

// Returns what is left for the panes.
static QRectF LayOutHeadAndFoot(PlotLayout& layout, const Plot& plot, QRectF area, Medium medium)
{
    const double titleHeight = LineHeight(layout.titleFont), lineHeight = LineHeight(layout.lineFont) + 1;
    const double smallHeight = LineHeight(layout.smallFont), widest = area.width() / 4;
    const double bottom = area.top() + titleHeight + 3 * lineHeight + (plot.summary ? smallHeight / 2 : 0);

    double left = 0, right = 0;
    for (const std::string& line : GetYieldNote(plot)) left = std::max(left, TextWidth(line, layout.lineFont));
    layout.yieldNote = QRectF(area.left(), area.top(), std::min(left, widest), bottom - area.top());
    if (plot.summary) {
        for (const std::string& line : {plot.summary->charges, plot.summary->reactions})
            right = std::max(right, std::min(TextWidth(line, layout.smallFont), widest));
        layout.summary = QRectF(QPointF(area.right() - right, area.top() + titleHeight + 2 * lineHeight),
                                QSizeF(right, 2 * smallHeight));
    }
    if (IsMonteCarlo(plot.kind) && medium == Medium::Screen) {
        const double width = std::min(120., widest);
        layout.runButton = QRectF(area.right() - width, area.top(), width, std::min(28., bottom - area.top()));
    }

    // Centred over the panes, and moved aside only by what stands in the same row.
    double y = area.top();
    const auto row = [&](const std::string& text, const QFont& font, double height) {
        QRectF free(area.left(), y, area.width(), height);
        y += height;
        if (left > 0) free.setLeft(layout.yieldNote.right() + 8);
        for (QRectF corner : {layout.summary, layout.runButton})
            if (corner.intersects(free)) free.setRight(corner.left() - 8);
        const double width = std::min(text.empty() ? free.width() : TextWidth(text, font), free.width());
        const double start = std::max(free.left(), std::min(area.center().x() - width / 2, free.right() - width));
        return QRectF(start, free.top(), width, height);
    };
    layout.title = row(plot.title, layout.titleFont, titleHeight);
    for (int i : {0, 1}) layout.lines[i] = row(plot.lines[i], layout.lineFont, lineHeight);
    layout.lines[2] = row("", layout.lineFont, lineHeight);    // it may have to take the advice on gates
    if (const double centred = layout.lines[2].width() - right - 8;
        TextWidth(plot.lines[2], layout.lineFont) < centred && !left)
        layout.lines[2].setLeft(layout.lines[2].right() - centred);

    layout.footer = QRectF(area.left(), area.bottom() - smallHeight, area.width(), smallHeight);
    return {QPointF(area.left(), std::max(bottom, layout.summary.bottom())), layout.footer.topRight()};
}

// ---------------------------------------------------------------- the panes

// A map also takes the strip at its right that no other pane claims.
static QRectF FindArea(const Plot& plot, const TMyPlot& pane, QRectF all)
{
    PanePlace place = pane.place;
    if (place.top < place.bottom) std::swap(place.top, place.bottom);
    if (pane.FindColourScale()) {
        double right = std::min(place.right + (place.right - place.left) / 8, 1000.);
        for (const TMyPlot& other : plot.panes)
            if (other.visible && other.place.left > place.left && other.place.top > place.bottom &&
                other.place.bottom < place.top)
                right = std::min(right, other.place.left);
        place.right = std::max(place.right, right);
    }
    const auto point = [&](double x, double y) {
        return QPointF(all.left() + x / 1000 * all.width(), all.bottom() - y / 1000 * all.height());
    };
    return {point(place.left, place.top), point(place.right, place.bottom)};
}

PlotLayout LayOut(const Plot& plot, QRectF area, const PlotLook& look)
{
    // Sizes are given for a window of 800 x 600 and follow the window within limits.
    const double window = std::clamp(std::min(area.width() / 760, area.height() / 560), 0.6, 1.4);
    const double size = window * look.textUnit / PlotLook::UsualTextUnit;
    const bool compact = std::ranges::count(plot.panes, true, &TMyPlot::visible) > 2;
    const auto font = [=](double roomy, double tight, bool bold = false) {
        return PlotFont(size * (compact ? tight : roomy), bold);
    };

    PlotLayout layout;
    layout.titleFont = font(22, 19, true);
    layout.titleFont.setFamilies({"Times", "Liberation Serif", "Nimbus Roman"});
    layout.titleFont.setStyleHint(QFont::Serif);
    layout.lineFont = font(12.5, 11.5);
    layout.smallFont = font(10, 9);
    const QRectF all = LayOutHeadAndFoot(layout, plot, area.adjusted(4, 2, -4, -2), look.medium);

    std::vector<double> margins;
    for (const TMyPlot& pane : plot.panes) {
        PaneLayout& next = layout.panes.emplace_back();
        next.medium = look.medium;
        next.unit = window * (compact ? 0.85 : 1);
        next.titleFont = font(13.5, 10.5, true);
        next.numberFont = font(12, 9.5);
        next.labelFont = font(11.5, 9.5);
        next.smallFont = font(11, 9);
        const auto* map = std::get_if<CellMap>(&pane.content);
        const bool nuclides = map && map->xAxisKind >= 0;
        next.xTicks = MakeTicks(pane.axes.x, Direction::Across, nuclides);
        next.yTicks = MakeTicks(pane.axes.y, Direction::Up, nuclides);
        margins.push_back(pane.visible ? MeasureLeftMargin(next) : 0);
    }

    for (size_t i = 0; i < plot.panes.size() && all.isValid(); ++i) {
        const TMyPlot& pane = plot.panes[i];
        if (!pane.visible) continue;
        double margin = 0;    // frames that stand one above the other are flush
        for (size_t k = 0; k < plot.panes.size(); ++k)
            if (plot.panes[k].place.left == pane.place.left) margin = std::max(margin, margins[k]);
        LayOutPane(layout.panes[i], pane, FindArea(plot, pane, all), margin,
                   {.alone = plot.panes.size() == 1, .colourLegend = i == 0 || plot.kind == PlotKind::Chart});
    }
    return layout;
}
