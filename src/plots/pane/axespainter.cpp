/*
 * Draws what underlies and surrounds the content of a pane, at places that PaneLayout already
 * holds. PaintAxes fills coloured blocks across the frame and adds the grid, so it has to run
 * before the content, which it would otherwise cover. PaintFrame sets markers, ticks, the frame
 * and the title on top, and so belongs after the content. PaintColourLegend depends on neither.
 * Values on the axes become fractions of the frame first and points after that, and the same ticks
 * serve the grid and the frame.
 */
#include "plotdata/drawing/interpolation.h"
#include "plots/pane/painters.h"
#include "plots/pane/text.h"
#include "ui/picture.h"

#include <QtWidgets>

using namespace PlotColour;

// ---------------------------------------------------------------- blocks of the line

static Colour GetBlockColour(int kind)
{
    static constexpr Colour colours[] = {White, White, Black, {21, 151, 219}, Red, {159, 223, 235}, {243, 216, 215},
                                         LightGrey, Magenta, Magenta, {212, 243, 222}, Yellow, {237, 211, 247}, Magenta,
                                         Yellow, Green, Magenta, {255, 128, 0}, {170, 192, 192}};
    return colours[std::clamp<int>(kind, 0, std::size(colours) - 1)];
}

// Between the bottom and the second curve, or the only one.
static double FindNameHeight(const TMyPlot& pane, const PaneLayout& layout, double x)
{
    const auto* set = std::get_if<CurveSet>(&pane.content);
    // The comparison serves as the index: 1 with two or more curves, 0 with a single one. The
    // first stretch that has a value at x decides, and the name goes to two thirds of its height:
    // a curve at 0.9 of the frame gives 0.6. Without a value there, the middle of the frame is
    // used.
    if (set && !set->curves.empty())
        for (const CurveStretch& stretch : CurveStretch::Split(set->curves[set->curves.size() > 1], CurveMethod::Line))
            if (const double y = stretch.GetValue(x); HasValue(y))
                return layout.ToPoint(0, 2. / 3 * std::clamp(pane.axes.y.ToFraction(y), 0., 1.)).y();
    return layout.frame.center().y();
}

static void PaintBlocks(QPainter& painter, const TMyPlot& pane, const PaneLayout& layout)
{
    const QRectF frame = layout.frame;
    // A limit without a value extends the block to the edge of the frame. Others may lie a tenth
    // outside, which keeps far values from giving huge coordinates; the cut with the frame below
    // removes the rest.
    const auto edge = [](const PlotAxis& axis, double value, double otherwise) {
        return HasValue(value) ? std::clamp(axis.ToFraction(value), -0.1, 1.1) : otherwise;
    };
    for (bool longOnes : {true, false})    // the others lie on top
        for (const BlockPlotPosition& block : pane.blocks) {
            if (longOnes != (block.kind == 5 || block.kind == 6 || block.kind == 11 || block.kind == 12)) continue;
            QRectF band = QRectF(layout.ToPoint(edge(pane.axes.x, block.x1, 0), edge(pane.axes.y, block.y1, 0)),
                                 layout.ToPoint(edge(pane.axes.x, block.x2, 1), edge(pane.axes.y, block.y2, 1)))
                              .normalized();
            // Leaves a gap of 1 between long blocks that touch. The next line widens a band
            // thinner than 1 about its centre, even one whose width this step made negative: 0.3
            // at 100 becomes 99.5 to 100.5.
            if (longOnes) band.adjust(0.5, 0, -0.5, 0);
            if (band.width() < 1) band = QRectF(band.center().x() - 0.5, band.top(), 1, band.height());
            band &= frame;
            painter.fillRect(band, ToColor(GetBlockColour(block.kind)));
            if (block.name.empty() || TextWidth(block.name, layout.numberFont) >= band.width()) continue;

            const double height = LineHeight(layout.numberFont);
            const double wanted =
                FindNameHeight(pane, layout, layout.ToValues(pane.axes, band.center()).x) - height / 2;
            // The bottom of the band limits the name first and the top last, so in a band lower
            // than the text the name starts at the top edge.
            const double top = std::max(band.top(), std::min(wanted, band.bottom() - height));
            DrawFitted(painter, {band.left(), top, band.width(), height}, block.name, layout.numberFont,
                       GetReadableColour(GetBlockColour(block.kind)));
        }
}

// ---------------------------------------------------------------- axes

static double Sharp(double place) { return std::floor(place) + 0.5; }

static QLineF Vertical(const TMyPlot& pane, const PaneLayout& layout, double x)
{
    // Half a unit past a whole number, a line of width 1 fills one column instead of two halves:
    // 37.2 and 37.8 both give 37.5.
    const double at = Sharp(layout.ToPoint(pane.axes.x.ToFraction(x), 0).x());
    return {at, layout.frame.bottom(), at, layout.frame.top()};
}

static QLineF Horizontal(const TMyPlot& pane, const PaneLayout& layout, double y)
{
    const double at = Sharp(layout.ToPoint(0, pane.axes.y.ToFraction(y)).y());
    return {layout.frame.left(), at, layout.frame.right(), at};
}

static void ForEachTick(const TMyPlot& pane, const PaneLayout& layout,
                        const std::function<void(const Tick&, QLineF)>& f)
{
    for (const Tick& tick : layout.xTicks) f(tick, Vertical(pane, layout, tick.value));
    for (const Tick& tick : layout.yTicks) f(tick, Horizontal(pane, layout, tick.value));
}

static IdentTextOptions GetChartOptions(const TMyPlot& pane)
{
    const auto* map = std::get_if<CellMap>(&pane.content);
    return map && map->texts ? *map->texts : IdentTextOptions();
}

void PaintAxes(QPainter& painter, const TMyPlot& pane, const PaneLayout& layout)
{
    PaintBlocks(painter, pane, layout);
    if (pane.grids && GetChartOptions(pane).grids) {
        painter.setRenderHint(QPainter::Antialiasing, false);
        painter.setPen(QPen(ToColor(LightGrey), layout.medium == Medium::Paper ? 0.6 : 1, Qt::DotLine));
        ForEachTick(pane, layout, [&](const Tick& tick, QLineF line) { if (tick.major) painter.drawLine(line); });
        painter.setRenderHint(QPainter::Antialiasing);
    }

    for (const AxisNumber& number : layout.xNumbers)
        DrawFitted(painter, number.place, number.text, layout.numberFont, layout.xChannels.isEmpty() ? Black : Red);
    for (const AxisNumber& number : layout.yNumbers)
        DrawFitted(painter, number.place, number.text, layout.numberFont, layout.yChannels.isEmpty() ? Black : Red);
    for (QRectF place : {layout.xChannels, layout.yChannels})
        DrawFitted(painter, place, "Channels", layout.titleFont, Red);
    DrawFitted(painter, layout.xTitle, pane.axes.x.title, layout.titleFont, Black);

    // The two options count in opposite senses: the one for paper makes the title read upward, the
    // one for the screen downward.
    const bool downward = layout.medium == Medium::Paper ? !Options().turnYTitlePrint : Options().turnYTitleScreen;
    // The text is laid out level about the origin and turned with the painter: a place of 20 by
    // 200 becomes 200 by 20, and the rotation about its centre brings it back onto the original
    // place.
    QRectF turned = layout.yTitle.transposed();
    turned.moveCenter({});
    painter.save();
    painter.translate(layout.yTitle.center());
    painter.rotate(downward ? 90 : -90);
    DrawFitted(painter, turned, pane.axes.y.title, layout.titleFont, Black);
    painter.restore();
}

static void PaintMarkers(QPainter& painter, const TMyPlot& pane, const PaneLayout& layout)
{
    if (!pane.slits || !GetChartOptions(pane).projectileLines) return;
    const bool chart = std::holds_alternative<CellMap>(pane.content);
    painter.setPen(QPen(ToColor(Green), std::max(1., layout.unit * (chart ? 1.5 : 0.65 * GetLineThickness(pane))),
                        chart ? Qt::SolidLine : Qt::DashLine, Qt::FlatCap));
    for (int side : {-1, 1}) {
        // A half width of 0 means no marker. The two sides are tested separately: centre 80 and
        // half width 5 on an axis that ends at 82 leave the line at 75 alone.
        const double x = pane.xMarker.centre + side * pane.xMarker.halfWidth;
        const double y = pane.yMarker.centre + side * pane.yMarker.halfWidth;
        if (pane.xMarker.halfWidth > 0 && pane.axes.x.Contains(x)) painter.drawLine(Vertical(pane, layout, x));
        if (pane.yMarker.halfWidth > 0 && pane.axes.y.Contains(y)) painter.drawLine(Horizontal(pane, layout, y));
    }
}

void PaintFrame(QPainter& painter, const TMyPlot& pane, const PaneLayout& layout)
{
    PaintMarkers(painter, pane, layout);
    painter.setPen(QPen(Qt::black, 1, Qt::SolidLine, Qt::FlatCap, Qt::MiterJoin));
    ForEachTick(pane, layout, [&](const Tick& tick, QLineF line) {
        // Ticks are pieces of the full grid line, cut from both ends. The share is at most a
        // fifth, so they do not fill a small pane: 5 units of 200 are 0.025, but of 20 they would
        // be 0.25 and become 0.2.
        const double share = std::min((tick.major ? 5 : 2.5) * layout.unit / line.length(), 0.2);
        painter.drawLine(line.p1(), line.pointAt(share));
        painter.drawLine(line.p2(), line.pointAt(1 - share));
    });
    painter.setBrush(Qt::NoBrush);
    painter.drawRect(layout.frame);
    if (!layout.title.isEmpty()) PaintVeil(painter, layout.title.adjusted(-2, 0, 2, 0));    // maps have its colour too
    DrawFitted(painter, layout.title, GetPaneTitle(pane), layout.titleFont, Magenta, Qt::AlignLeft);
}

void PaintColourLegend(QPainter& painter, const TMyPlot& pane, const PaneLayout& layout)
{
    const QRectF all = layout.colourLegend;
    if (all.isEmpty()) return;
    const double height = all.height() / layout.colours.size();
    double bottom = all.bottom();
    for (const auto& [colour, text] : layout.colours) {
        // The levels are stacked from the bottom up. The gap between two boxes is 1, or a tenth of
        // the height where that is less, so thin levels keep most of their colour.
        const QRectF box(all.left(), bottom - height, all.width(), height - std::min(1., height / 10));
        bottom -= height;
        painter.fillRect(box, ToColor(colour));
        DrawFitted(painter, box.adjusted(1, 0, -1, 0), text, layout.smallFont, GetReadableColour(colour));
    }
    DrawFitted(painter, layout.colourUnit, GetValueUnit(pane), layout.smallFont, Black);

    painter.setPen(Qt::NoPen);
    for (int up : {1, -1}) {
        const QRectF place = up > 0 ? layout.raiseScale : layout.lowerScale;
        if (place.isEmpty()) continue;
        const double size = place.height() / 2 - 3;
        const QPointF middle = place.center();
        painter.setBrush(ToColor(up > 0 ? Red : Blue));
        painter.drawPolygon(QPolygonF{{middle + QPointF(0, -up * size), middle + QPointF(1.3 * size, up * size),
                                       middle + QPointF(-1.3 * size, up * size)}});
    }
}
