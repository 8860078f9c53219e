#include "plots/pane/paneareas.h"

#include "plotdata/drawing/curvepath.h"
#include "plots/pane/text.h"

#include <algorithm>

static constexpr double Padding = 3;

// ---------------------------------------------------------------- boxes of text

static QSizeF Measure(const std::vector<RateLine>& lines, const QFont& font)
{
    double width = 0;
    for (const RateLine& line : lines) width = std::max(width, TextWidth(line.text, font));
    return {width + 2 * Padding, lines.size() * LineHeight(font) + Padding};
}

// The lines of the first box, then those of the second.
static std::vector<TextBox> SplitIntoBoxes(const std::vector<RateLine>& lines, TextBox first, TextBox second)
{
    for (const RateLine& line : lines) (line.box ? second : first).lines.push_back(line);
    std::vector<TextBox> boxes{first, second};
    std::erase_if(boxes, [](const TextBox& box) { return box.lines.empty(); });
    return boxes;
}

std::vector<TextBox> LayOutReadout(const TMyPlot& pane, const PaneLayout& layout, QPointF cursor)
{
    if (!layout.frame.contains(cursor)) return {};
    const auto [x, y] = layout.ToValues(pane.axes, cursor);
    const std::vector<RateLine> lines = MakeReadout(pane, x, y);
    QRectF place = layout.readout;
    if (place.isEmpty()) {
        place.setSize(Measure(lines, layout.smallFont).expandedTo(Measure({{"+9.0000e+0"}}, layout.smallFont)));
        place.moveTopRight(layout.frame.bottomRight() + QPointF(0, 1));
    }
    std::vector<TextBox> boxes = SplitIntoBoxes(lines, {.ground = PlotColour::Yellow}, {});
    double top = place.top();
    for (TextBox& box : boxes) {
        box.place = QRectF(place.left(), top, place.width(), place.height() * box.lines.size() / lines.size());
        top = box.place.bottom();
    }
    return boxes;
}

// ---------------------------------------------------------------- beside the frame of a map

// Colour legend, readout and boxes stand in one column where they fit, else in two. Returns the width taken.
static double LayOutSide(PaneLayout& layout, const TMyPlot& pane, QRectF side, PaneRole role)
{
    const QFont& font = layout.smallFont;
    const double line = LineHeight(font), gap = 5;
    if (role.colourLegend) layout.colours = MakeColourLegend(pane);
    double legendWidth = 0;
    for (const LegendBox& box : layout.colours)
        legendWidth = std::max(legendWidth, TextWidth(box.text, font) + 4 * Padding);
    const auto* map = std::get_if<CellMap>(&pane.content);
    const std::string unit = layout.colours.empty() || (map && map->byClass) ? "" : GetValueUnit(pane);
    legendWidth = std::max(legendWidth, TextWidth(unit, font));
    const double unitHeight = unit.empty() ? 0 : line + 2;
    const double arrow =
        !layout.colours.empty() && HasScaleArrows(pane) && layout.medium == Medium::Screen ? line + 4 : 0;

    // The first box only keeps the place of the readout.
    std::vector<TextBox> boxes(1);
    if (role.alone && layout.medium == Medium::Screen && (pane.FindPeaks() || map))
        boxes[0].lines.resize(MakeReadout(pane, 0, 0).size());
    boxes.push_back({.lines = MakeWindowSumLines(pane), .ground = PlotColour::LightGrey});
    if (role.alone) boxes.push_back({.lines = MakeContourLines(pane), .leftAligned = true});
    if (const auto* grid = std::get_if<CountGrid>(&pane.content))
        for (TextBox& box : SplitIntoBoxes(grid->rates, {.ground = PlotColour::LightGrey},
                                           {.ground = {152, 152, 176}, .border = {11, 71, 11}}))
            boxes.push_back(std::move(box));
    double boxesHeight = 0;
    for (const TextBox& box : boxes) boxesHeight += box.lines.empty() ? 0 : Measure(box.lines, font).height() + gap;
    // One width whatever the figures, so that the frame stands still while they change.
    double boxWidth = boxesHeight > 0 ? 8.2 * font.pixelSize() : 0;

    const double extras = 2 * arrow + unitHeight;
    const bool oneColumn =
        boxesHeight + extras + layout.colours.size() * line <= side.height() || !legendWidth || !boxWidth;
    double width = oneColumn ? std::max(legendWidth, boxWidth) : legendWidth + gap + boxWidth;
    if (width == 0) return 0;
    const double narrower = std::min(1., 0.4 * side.width() / width);
    width *= narrower, legendWidth *= narrower, boxWidth *= narrower;

    const double lower = std::min(1., side.height() / boxesHeight);
    double y = side.top();
    for (TextBox& box : boxes) {
        if (box.lines.empty()) continue;
        box.place = QRectF(side.right() - (oneColumn ? width : boxWidth), y, oneColumn ? width : boxWidth,
                           lower * Measure(box.lines, font).height());
        y = box.place.bottom() + lower * gap;
        if (&box == &boxes[0]) layout.readout = box.place;
        else layout.boxes.push_back(box);
    }

    const double room = side.bottom() - (oneColumn ? y : side.top()) - extras;
    const double height = std::min(room, layout.colours.size() * (line + 4)), left = side.right() - width;
    if (height <= 0) return width + 2 * gap;
    layout.colourLegend = QRectF(left, side.bottom() - arrow - height, legendWidth, height);
    layout.raiseScale = QRectF(left, layout.colourLegend.top() - arrow, legendWidth, arrow);
    layout.colourUnit = QRectF(left, layout.raiseScale.top() - unitHeight, legendWidth, unitHeight);
    layout.lowerScale = QRectF(left, layout.colourLegend.bottom(), legendWidth, arrow);
    return width + 2 * gap;
}

// ---------------------------------------------------------------- numbers at the axes

// Keeps all numbers, or only those of the long ticks, or every second or third of these: as many as have room.
static std::vector<AxisNumber> Thin(const std::vector<Tick>& ticks, const std::function<QRectF(const Tick&)>& placeOf,
                                    QMarginsF space)
{
    std::vector<AxisNumber> all, major;
    for (const Tick& tick : ticks) {
        if (tick.text.empty()) continue;
        all.push_back({placeOf(tick), tick.text});
        if (tick.major) major.push_back(all.back());
    }
    const auto collide = [=](const AxisNumber& a, const AxisNumber& b) {
        return (a.place + space).intersects(b.place);
    };
    if (std::ranges::adjacent_find(all, collide) == all.end()) return all;
    if (major.size() >= 2) all = major;
    const size_t zero = std::ranges::find(all, "0", &AxisNumber::text) - all.begin();
    for (size_t stride = 1;; ++stride) {
        std::vector<AxisNumber> kept;
        const size_t first = zero < all.size() && zero % stride + stride < all.size() ? zero % stride : 0;
        for (size_t i = first; i < all.size(); i += stride) kept.push_back(all[i]);
        if (std::ranges::adjacent_find(kept, collide) == kept.end()) return kept;
    }
}

static void LayOutNumbers(PaneLayout& layout, const PlotAxes& axes, QRectF area)
{
    const QRectF frame = layout.frame;
    const double height = LineHeight(layout.numberFont);
    layout.xNumbers = Thin(layout.xTicks, [&](const Tick& tick) {
        const double width = TextWidth(tick.text, layout.numberFont), x = layout.ToPoint(axes, tick.value, 0).x();
        return QRectF(std::min(x - width / 2, area.right() - width), frame.bottom() + Padding, width, height);
    }, {0.6 * height, 0, 0.6 * height, 0});
    layout.yNumbers = Thin(layout.yTicks, [&](const Tick& tick) {
        const double y = std::min(layout.ToPoint(axes, 0, tick.value).y(), frame.bottom() + Padding - height / 2);
        const double right = frame.left() - Padding - 1;
        const double width = std::min(TextWidth(tick.text, layout.numberFont), right - layout.yTitle.right());
        return QRectF(right - width, y - height / 2, width, height);
    }, {});
}

double MeasureLeftMargin(const PaneLayout& layout)
{
    double widest = 0;
    for (const Tick& tick : layout.yTicks) widest = std::max(widest, TextWidth(tick.text, layout.numberFont));
    return LineHeight(layout.titleFont) + std::ceil(widest) + 3 * Padding;
}

// ---------------------------------------------------------------- inside the frame of curves

// Length of the lines in a part of the frame, by the sides of what they span there.
static double MeasureLines(QRectF part, const CurveSet& set, const PlotAxes& axes, const PaneLayout& layout)
{
    double length = 0;
    for (const Curve& curve : set.curves) {
        if (!curve.IsShown()) continue;
        for (const PathPiece& piece : TraceCurve(curve, set.style.method, axes))
            for (size_t i = 1; i < piece.size(); ++i) {
                const QPointF a = layout.ToPoint(piece[i - 1].x, piece[i - 1].y), b = layout.ToPoint(piece[i].x, piece[i].y);
                const double width = std::min(std::max(a.x(), b.x()), part.right()) - std::max(std::min(a.x(), b.x()), part.left()),
                             height = std::min(std::max(a.y(), b.y()), part.bottom()) - std::max(std::min(a.y(), b.y()), part.top());
                if (width >= 0 && height >= 0) length += width + height;
            }
    }
    return length;
}

// The legend stands in the upper right corner unless much less of the lines lies in another one.
static void MoveLegendOffLines(PaneLayout& layout, QRectF room, const CurveSet& set, const PlotAxes& axes)
{
    QRectF& legend = layout.legend;
    double covered = MeasureLines(legend, set, axes, layout) / 2;
    if (covered <= 0) return;
    QRectF upperLeft = legend, lowerLeft = legend, lowerRight = legend;
    upperLeft.moveTopLeft({room.left(), std::max(room.top(), layout.title.isEmpty() ? 0 : layout.title.bottom() + 1)});
    lowerLeft.moveBottomLeft(room.bottomLeft());
    lowerRight.moveBottomRight(room.bottomRight());
    for (const QRectF& corner : {upperLeft, lowerRight, lowerLeft}) {
        if (corner.bottom() > room.bottom() + 0.5 || corner.intersects(layout.title)) continue;
        if (const double there = MeasureLines(corner, set, axes, layout); there < covered) covered = there, legend = corner;
    }
}

static void LayOutLegend(PaneLayout& layout, const CurveSet& set, const PlotAxes& axes)
{
    const double line = LineHeight(layout.smallFont);
    QRectF room = layout.frame.adjusted(6, 6, -6, -6);
    if (set.chi2Box.countAll != 0) {
        layout.chi2.setSize(QSizeF(18 * layout.smallFont.pixelSize(), 5 * line + Padding).boundedTo(room.size()));
        layout.chi2.moveBottomRight(room.bottomRight());
        room.setBottom(layout.chi2.top() - Padding);
    }
    if (set.style.legend != Legend::Box) return;

    int count = 0;
    double width = 0;
    for (const Curve& curve : set.curves)
        if (curve.IsShown()) ++count, width = std::max(width, TextWidth(curve.legend, layout.smallFont));
    width += LegendSampleWidth * layout.smallFont.pixelSize() + 3 * Padding;
    if (!layout.button.isEmpty()) room.setRight(layout.button.left() - Padding);

    // In further columns rather than in smaller letters, but over two thirds of the frame at most.
    const auto fit = [&] {
        layout.legendScale = 0;
        for (int columns = 1; columns <= std::max(count, 1); ++columns) {
            const int rows = (count + columns - 1) / columns;
            const QSizeF size(columns * width, rows * line + 2 * Padding);
            const double share = columns == 1 ? 1 : 2. / 3;
            const double scale = std::min({1., share * room.width() / size.width(), room.height() / size.height()});
            if (scale <= 1.1 * layout.legendScale) continue;
            layout.legendScale = scale;
            layout.legendRows = rows;
            layout.legend = QRectF(QPointF(room.right() - scale * size.width(), room.top()), scale * size);
        }
        if (layout.legendScale <= 0) layout.legend = {};
    };
    fit();
    if (layout.legend.intersects(layout.title)) {
        room.setTop(layout.title.bottom() + 1);
        fit();
    }
    if (!layout.legend.isEmpty()) MoveLegendOffLines(layout, room, set, axes);
}

// ---------------------------------------------------------------- the pane

void LayOutPane(PaneLayout& layout, const TMyPlot& pane, QRectF area, double leftMargin, PaneRole role)
{
    const double titleHeight = LineHeight(layout.titleFont), numberHeight = LineHeight(layout.numberFont);
    const double top = numberHeight / 2 + (pane.axes.y.GetChannels() ? titleHeight : 0);
    QRectF frame =
        area.adjusted(std::min(leftMargin, area.width() / 2), top, 0, -numberHeight - titleHeight - 2 * Padding);
    if (frame.width() < 20 || frame.height() < 8) return;
    const double side = pane.FindColourScale() ? LayOutSide(layout, pane, frame.adjusted(0, 0, -2, 0), role) : 0;
    frame.setRight(frame.right() - std::max(side, 8.));
    // On the middles of pixels, thin lines stay sharp.
    const auto sharp = [](QPointF point) { return QPointF(std::floor(point.x()) + 0.5, std::floor(point.y()) + 0.5); };
    layout.frame = frame = QRectF(sharp(frame.topLeft()), sharp(frame.bottomRight()));
    if (frame.width() < 4) {
        layout = {};
        return;
    }

    layout.yTitle = QRectF(area.left() + 1, frame.top(), titleHeight, frame.height());
    layout.xTitle = QRectF(frame.left(), frame.bottom() + numberHeight + Padding + 1, frame.width(), titleHeight);
    const double channels = std::min(TextWidth("Channels", layout.titleFont), frame.width() / 4);
    if (pane.axes.x.GetChannels()) {
        layout.xChannels = layout.xTitle.adjusted(frame.width() - channels, 0, 0, 0);
        layout.xTitle.adjust(channels + Padding, 0, -channels - Padding, 0);
    }
    if (pane.axes.y.GetChannels()) layout.yChannels = QRectF(area.left() + 1, area.top(), channels, titleHeight);
    LayOutNumbers(layout, pane.axes, side > 0 ? frame.adjusted(0, 0, side, 0) : area);

    if (!role.alone && layout.medium == Medium::Screen && frame.width() > 40 && frame.height() > 20)
        layout.button = QRectF(frame.right() - 17, frame.top() + 2, 15, 15);
    if (const double width = TextWidth(GetPaneTitle(pane), layout.titleFont); width > 0) {
        const double room = frame.width() - 8 * layout.unit - layout.button.width() - 2 * Padding;
        layout.title =
            QRectF(frame.left() + 8 * layout.unit, frame.top() + 5 * layout.unit, std::min(width, room), titleHeight);
    }
    if (const auto* set = std::get_if<CurveSet>(&pane.content)) LayOutLegend(layout, *set, pane.axes);
}
