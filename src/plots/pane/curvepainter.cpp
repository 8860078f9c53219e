/*
 * Draws the curves of a pane and, in a separate call, what names them. PaintContent sets the pen
 * of a curve, lets PaintPath stroke its path, then makes that pen solid for error bars and
 * symbols; these helpers draw with the pen they find in the painter, so the order matters.
 * PaintCurveLegends covers parts of the pane with veils and boxes and therefore has to follow the
 * curves. Both take their pens from GetPen, which keeps the samples in the legend like the lines.
 */
#include "platform/text.h"
#include "plots/pane/painters.h"
#include "plots/pane/text.h"
#include "ui/picture.h"

#include <QtWidgets>

using namespace PlotColour;

// ---------------------------------------------------------------- pens

static Colour GetCurveColour(int index)
{
    static constexpr Colour colours[] = {Red, Blue, Black, ColourFromNumber(0x208820), Grey, ColourFromNumber(0x00A7FF),
                                         Magenta, ColourFromNumber(0x7707C1), ColourFromNumber(0x00A820),
                                         ColourFromNumber(0x080000)};
    return colours[index % std::size(colours)];
}

static QPen GetPen(const CurveSet& set, int index, const TMyPlot& pane, const PaneLayout& layout)
{
    constexpr Qt::PenStyle styles[] = {Qt::SolidLine, Qt::DashLine, Qt::DotLine, Qt::DashDotLine, Qt::DashDotDotLine};
    const double width = 0.65 * layout.unit * GetLineThickness(pane);
    QPen pen(ToColor(ColourFromNumber(0x710000)), width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin);
    // The setting fragment overrides the style: solid red at double width. Otherwise colour and
    // dashes both follow the index, so curve 7 has the eighth colour and a dotted line. Without
    // colour, the other curves share one solid pen.
    if (set.curves[index].settingFragment) {
        pen.setColor(ToColor(Red));
        pen.setWidthF(2 * width);
    } else if (set.style.colour) {
        pen.setColor(ToColor(GetCurveColour(index)));
        pen.setWidthF(1.2 * width);
        pen.setStyle(styles[index % std::size(styles)]);
    }
    return pen;
}

static Colour GetTextColour(const CurveSet& set, int index, Medium medium)
{
    if (medium == Medium::Paper) return Black;
    return set.curves[index].settingFragment ? Red : set.style.colour ? GetCurveColour(index) : Black;
}

// ---------------------------------------------------------------- lines and points

// A line that goes up and down many times in every pixel column is a band. Stroking it takes seconds, and shows neither
// dashes nor smooth edges; a bar in each column looks the same.
static void PaintBand(QPainter& painter, const QPolygonF& line)
{
    const double half = painter.pen().widthF() / 2;
    const QColor colour = painter.pen().color();
    painter.setRenderHint(QPainter::Antialiasing, false);
    QRectF bar;
    for (qsizetype i = 1; i < line.size(); ++i) {
        // Steps wider than 1.5 are no part of an upright band and are drawn as lines. The bar
        // begun before stays open: the next segment closes it, or extends it if the line has come
        // back to the same column.
        if (std::abs(line[i].x() - line[i - 1].x()) > 1.5) {
            painter.drawLine(line[i - 1], line[i]);
            continue;
        }
        const QRectF next = QRectF(line[i - 1], line[i]).normalized().adjusted(-half, -half, half, half);
        // Segments join one bar while it is at most 1 wider than the pen. With a pen of 1, a bar
        // that starts at 9.5 may reach 11.4, but not 11.8, as 2.3 exceeds 2; it is then filled and
        // emptied, and the segment begins a new one.
        if (!bar.isNull() && (bar | next).width() > 2 * half + 1) painter.fillRect(std::exchange(bar, {}), colour);
        bar |= next;
    }
    painter.fillRect(bar, colour);
    painter.setRenderHint(QPainter::Antialiasing);
}

void PaintPath(QPainter& painter, const std::vector<PathPiece>& path, const PaneLayout& layout)
{
    // At most three columns per unit, which bounds the work for a device of high resolution: a
    // frame 400 wide has 800 columns at 2 pixels per unit and 1200 at 8. The loop below copies
    // each piece, because thinning changes it.
    const int columns = std::ceil(layout.frame.width() * std::min(GetPixelsPerUnit(painter), 3.));
    std::vector<QPolygonF> lines;
    double length = 0;
    for (PathPiece piece : path) {
        ThinToColumns(piece, columns);
        QPolygonF& line = lines.emplace_back();
        for (const cPoint& point : piece) line << layout.ToPoint(point.x, point.y);
        for (qsizetype i = 1; i < line.size(); ++i) length += (line[i] - line[i - 1]).manhattanLength();
    }
    // For a frame of 400 by 300 this is 5600. Up to there a curve is drawn as polylines with their
    // dashes; up to 22400 as separate segments, solid because dashes would begin anew in each;
    // beyond that as bars. The length is summed over all pieces, so the whole curve is drawn in
    // one manner.
    const double usual = 8 * (layout.frame.width() + layout.frame.height());
    const QPen pen = painter.pen();
    if (length > usual) painter.setPen(QPen(pen.color(), pen.widthF(), Qt::SolidLine, Qt::SquareCap));
    for (const QPolygonF& line : lines)
        if (length > 4 * usual) PaintBand(painter, line);
        else if (length <= usual) painter.drawPolyline(line);
        else for (qsizetype i = 1; i < line.size(); ++i) painter.drawLine(line[i - 1], line[i]);
    painter.setPen(pen);
}

static void PaintSymbol(QPainter& painter, QPointF at, const Curve& curve, int index, double unit)
{
    // A point of a curve with errors in y is a white square of 6 units instead of a coloured one
    // of 4, and covers the middle of its bar.
    const double half = (curve.yError.empty() ? 2 : 3) * unit;
    painter.setBrush(ToColor(curve.yError.empty() ? GetCurveColour(index) : White));
    painter.drawRect(QRectF(at.x() - half, at.y() - half, 2 * half, 2 * half));
}

static QPen Solid(const QPen& pen)
{
    // Flat ends keep error bars at their true length; round caps would add half the width of the
    // pen at either end.
    return QPen(pen.color(), pen.widthF(), Qt::SolidLine, Qt::FlatCap, Qt::MiterJoin);
}

static void PaintPoints(QPainter& painter, const CurveSet& set, int index, const PlotAxes& axes,
                        const PaneLayout& layout)
{
    const Curve& curve = set.curves[index];
    const auto errorOf = [&](const std::vector<double>& errors, size_t i) {
        return set.errors && i < errors.size() ? errors[i] : 0;
    };
    const auto bar = [&](cPoint from, cPoint to, QPointF tick) {
        const auto end = [&](cPoint p) {
            // An end far outside the axes stops a tenth beyond the frame, so the bar still runs to
            // the edge while its coordinates stay small.
            return layout.ToPoint(std::clamp(axes.x.ToFraction(p.x), -0.1, 1.1),
                                  std::clamp(axes.y.ToFraction(p.y), -0.1, 1.1));
        };
        const QPointF a = end(from), b = end(to);
        painter.drawLines({QLineF(a, b), QLineF(a - tick, a + tick), QLineF(b - tick, b + tick)});
    };
    QPointF before(-10, -10);
    for (int i = 0; i < curve.GetCount(); ++i) {
        const double x = curve.x[i], y = curve.y[i] * curve.weight;
        if (!curve.HasPoint(i) || !axes.Contains(x, y)) continue;
        if (const double e = errorOf(curve.xError, i); e > 0) bar({x - e, y}, {x + e, y}, {0, 2 * layout.unit});
        if (const double e = errorOf(curve.yError, i); e > 0) bar({x, y - e}, {x, y + e}, {2 * layout.unit, 0});
        const QPointF at = layout.ToPoint(axes, x, y);
        // Measured from the last symbol drawn, not from the last point: of points at 0, 0.3 and
        // 0.6 the second gets no symbol and the third does. Error bars have no such limit; they
        // come first, and the symbol lies over them.
        if (set.style.symbols && (at - before).manhattanLength() > 0.5)
            PaintSymbol(painter, before = at, curve, index, layout.unit);
    }
}

void PaintContent(QPainter& painter, const CurveSet& set, const TMyPlot& pane, const PaneLayout& layout)
{
    for (int i = 0; i < std::ssize(set.curves); ++i) {
        const Curve& curve = set.curves[i];
        if (!curve.IsShown()) continue;
        painter.setPen(GetPen(set, i, pane, layout));
        PaintPath(painter, TraceCurve(curve, set.style.method, pane.axes), layout);
        painter.setPen(Solid(painter.pen()));
        if (set.style.symbols || !curve.xError.empty() || !curve.yError.empty())
            PaintPoints(painter, set, i, pane.axes, layout);
    }
}

// ---------------------------------------------------------------- legends

static void PaintLegendBox(QPainter& painter, const CurveSet& set, const TMyPlot& pane, const PaneLayout& layout)
{
    const int count = std::ranges::count_if(set.curves, &Curve::IsShown);
    if (count == 0) return;
    PaintVeil(painter, layout.legend);    // it often stands on the peaks
    painter.setPen(QPen(ToColor(Blue), 1));
    painter.setBrush(Qt::NoBrush);
    painter.drawRect(layout.legend);

    painter.save();
    painter.translate(layout.legend.topLeft());
    painter.scale(layout.legendScale, layout.legendScale);
    // The painter is scaled, so sizes are needed as they were before scaling: a legend 90 wide at
    // a scale of 0.5 offers 180.
    const QSizeF size = layout.legend.size() / layout.legendScale;
    // Rounded up: 7 curves in 3 rows take 3 columns. They fill column by column, so the fifth
    // stands in the second column and second row. Hidden curves take no place, hence a count of
    // its own beside the index.
    const int rows = layout.legendRows, columns = (count + rows - 1) / rows;
    const double width = size.width() / columns, height = LineHeight(layout.smallFont);
    const double sample = LegendSampleWidth * layout.smallFont.pixelSize(), top = (size.height() - rows * height) / 2;
    for (int i = 0, place = 0; i < std::ssize(set.curves); ++i) {
        if (!set.curves[i].IsShown()) continue;
        const QRectF entry(place / rows * width + 4, top + place % rows * height, width - 6, height);
        ++place;
        const QLineF line(entry.left(), entry.center().y(), entry.left() + sample - 4, entry.center().y());
        painter.setPen(GetPen(set, i, pane, layout));
        // Without symbols the line is drawn even for curves that have none, as the entry would
        // otherwise show no sample.
        if (set.style.method != CurveMethod::NoLine || !set.style.symbols) painter.drawLine(line);
        painter.setPen(Solid(painter.pen()));
        if (set.style.symbols) PaintSymbol(painter, line.center(), set.curves[i], i, layout.unit);
        DrawFitted(painter, entry.adjusted(sample, 0, 0, 0), set.curves[i].legend, layout.smallFont,
                   GetTextColour(set, i, layout.medium), Qt::AlignLeft);
    }
    painter.restore();
}

// Where names crowd, the setting fragment and the highest curves get theirs; a zoom brings out the others.
static void PaintLegendsAtPeaks(QPainter& painter, const CurveSet& set, const TMyPlot& pane, const PaneLayout& layout)
{
    struct Peak { int index; QPointF at; };
    std::vector<Peak> peaks;
    for (int i = 0; i < std::ssize(set.curves); ++i) {
        const Curve& curve = set.curves[i];
        // Stays -1 for a curve without points, which the test below finds before it could serve as
        // an index. Of equal peaks the first counts.
        int top = -1;
        for (int k = 0; k < curve.GetCount(); ++k)
            if (curve.HasPoint(k) && (top < 0 || curve.y[k] > curve.y[top])) top = k;
        if (top < 0 || !curve.IsShown() || !pane.axes.Contains(curve.x[top], curve.y[top] * curve.weight)) continue;
        const QPointF at = layout.ToPoint(pane.axes, curve.x[top], curve.y[top] * curve.weight);
        if (at.y() < layout.frame.bottom() - 0.2) peaks.push_back({i, at});
    }
    // Up means a small y, so the highest peaks come first, and -1e9 puts the setting fragment
    // before them. The placer is asked in this order, and a name it refuses is left out. Equal
    // heights keep the order of the curves.
    std::ranges::stable_sort(peaks, {},
                             [&](const Peak& p) { return set.curves[p.index].settingFragment ? -1e9 : p.at.y(); });

    LabelPlacer placer(layout.frame.adjusted(2, 1, -2, -1));
    for (QRectF taken : {layout.title, layout.button, layout.chi2}) placer.Block(taken);
    for (const auto& [index, at] : peaks) {
        const std::string& text = set.curves[index].legend;
        const double width = TextWidth(text, layout.smallFont) + 2, height = LineHeight(layout.smallFont);
        QRectF place(at.x() - width / 2, at.y() - height - 2, width, height);
        if (Trim(text).empty() || !placer.Place(place)) continue;
        PaintVeil(painter, place.adjusted(0, 1, 0, -1));
        DrawFitted(painter, place, text, layout.smallFont, GetTextColour(set, index, layout.medium));
    }
}

static void PaintChi2Box(QPainter& painter, const chi2_box& box, const PaneLayout& layout)
{
    const QRectF all = layout.chi2;
    const double height = all.height() / 5;
    // Five equal rows: the text across both columns, the heads, then three values. A cell keeps 3
    // from the lines at either side: in a box 200 wide, one column has 94 and both together 194.
    const auto cell = [&](int row, int column, int columns = 1) {
        return QRectF(all.left() + column * all.width() / 2 + 3, all.top() + row * height,
                      columns * all.width() / 2 - 6, height);
    };
    painter.setPen(QPen(Qt::black, 1));
    painter.setBrush(Qt::white);
    painter.drawRect(all);
    painter.drawRect(QRectF(all.left(), all.top() + height, all.width(), height));
    painter.drawLine(QLineF(all.center().x(), all.top() + height, all.center().x(), all.bottom()));
    DrawFitted(painter, cell(0, 0, 2), box.text, layout.smallFont, Black);
    const auto column = [&](int place, const char* head, Colour colour, int count, double chi2, double lod) {
        DrawFitted(painter, cell(1, place), head, layout.smallFont, colour);
        int row = 2;
        for (const std::string& line :
             {Format("N = %d", count), Format("Chi2 = %7.2e", chi2), Format("LoD = %8.3e", lod)})
            DrawFitted(painter, cell(row++, place), line, layout.smallFont, colour, Qt::AlignLeft);
    };
    column(0, "this plot", Blue, box.count, box.chi2, box.lod);
    column(1, "almost", Red, box.countAll, box.chi2All, box.lodAll);
}

void PaintCurveLegends(QPainter& painter, const CurveSet& set, const TMyPlot& pane, const PaneLayout& layout)
{
    if (!layout.legend.isEmpty()) PaintLegendBox(painter, set, pane, layout);
    if (set.style.legend == Legend::AtPeaks) PaintLegendsAtPeaks(painter, set, pane, layout);
    if (!layout.chi2.isEmpty()) PaintChi2Box(painter, set.chi2Box, layout);
}
