// Peaks and grids.

#include "platform/text.h"
#include "plots/pane/painters.h"
#include "plots/pane/text.h"
#include "ui/picture.h"

#include <QtWidgets>

// One picture for the whole frame, in pixels of the screen or fine enough for paper.
static void PaintRaster(QPainter& painter, QRectF frame, const ColourScale& colours,
                        const std::function<LevelRaster(int width, int height)>& rasterise)
{
    const QSize size = (frame.size() * std::min(GetPixelsPerUnit(painter), 3.)).toSize().expandedTo({1, 1});
    const LevelRaster levels = rasterise(size.width(), size.height());
    QList<QRgb> palette{qRgba(0, 0, 0, 0)};
    for (int i = 0; i < ColourScale::LevelCount; ++i) palette << ToColor(colours.GetColour(i)).rgb();
    const QRgb* colourOf = palette.data();
    QImage image(size, QImage::Format_ARGB32_Premultiplied);
    std::ranges::transform(levels, reinterpret_cast<QRgb*>(image.bits()),
                           [=](uint8_t level) { return colourOf[level]; });

    painter.setRenderHint(QPainter::Antialiasing, false);
    painter.drawImage(frame, image);
    painter.setRenderHint(QPainter::Antialiasing);
}

// White with a dark outline, to be read on any colour. Where labels crowd, the first ones get the places.
static void PaintPeakNames(QPainter& painter, const std::vector<GridLabel>& labels, Qt::Alignment alignment,
                        const PlotAxes& axes, const PaneLayout& layout)
{
    LabelPlacer placer(layout.frame.adjusted(2, 1, -2, -1));
    placer.Block(layout.title);
    QFont font = layout.labelFont;
    font.setBold(true);
    font.setPixelSize(qRound(1.15 * font.pixelSize()));    // raised digits need some room for their outline
    for (const auto& [x, y, text] : labels) {
        if (!axes.Contains(x, y)) continue;
        QRectF place(0, 0, TextWidth(text, font) + 2, LineHeight(font) + 1);
        place.moveCenter(layout.ToPoint(axes, x, y) - QPointF(alignment & Qt::AlignRight ? place.width() / 2 : 0, 0));
        if (!placer.Place(place)) continue;
        for (double dx : {-1, 0, 1})
            for (double dy : {-1, 0, 1})
                if (dx || dy) DrawFitted(painter, place.translated(dx, dy), text, font, PlotColour::Black);
        DrawFitted(painter, place, text, font, PlotColour::White);
    }
}

static void PaintPeakLabels(QPainter& painter, const PeakMap& map, const PlotAxes& axes, const PaneLayout& layout)
{
    if (!map.identification) return;
    std::vector<const MapPeak*> peaks;
    for (const MapPeak& peak : map.peaks)
        if (map.IsShown(peak) && peak.sigmaX > 0 && peak.sigmaY > 0) peaks.push_back(&peak);
    std::ranges::stable_sort(peaks, std::greater(), &MapPeak::value);

    const bool decades = layout.medium == Medium::Paper && map.colours.colour && Options().printUpperRate && !map.found;
    std::vector<GridLabel> labels;
    for (const MapPeak* peak : peaks) {
        labels.push_back({peak->x, peak->y, peak->name});
        if (decades && peak->value > 0)
            AppendFormat(labels.back().text, " $%.0f$", std::floor(std::log10(peak->value)) + 0.);
    }
    PaintPeakNames(painter, labels, Qt::AlignRight, axes, layout);
}

static void PaintRings(QPainter& painter, const PeakMap& map, const PlotAxes& axes, const PaneLayout& layout)
{
    const std::vector<double> levels = map.colours.GetLevels();
    for (const auto& [peak, sigmas, value] : map.ListRings()) {
        const int level = FindLevel(levels, value);
        const QRectF place = layout.ToRect(axes, peak->x, sigmas * peak->sigmaX, peak->y, sigmas * peak->sigmaY);
        if (level < 0 || !place.adjusted(-1, -1, 1, 1).intersects(layout.frame)) continue;
        const QColor colour = ToColor(map.colours.GetColour(level));
        painter.setPen(QPen(colour, 1));
        painter.setBrush(map.filled ? QBrush(colour) : Qt::NoBrush);
        painter.drawEllipse(QRectF(place.topLeft(), place.size().expandedTo({0.5, 0.5})));
    }
}

void PaintContent(QPainter& painter, const PeakMap& map, const TMyPlot& pane, const PaneLayout& layout)
{
    if (map.smooth)
        PaintRaster(painter, layout.frame, map.colours,
                    [&](int w, int h) { return RasterPeaks(map, pane.axes, w, h); });
    else
        PaintRings(painter, map, pane.axes, layout);
    PaintPeakLabels(painter, map, pane.axes, layout);
}

void PaintContent(QPainter& painter, const CountGrid& grid, const TMyPlot& pane, const PaneLayout& layout)
{
    PaintRaster(painter, layout.frame, grid.colours, [&](int w, int h) { return RasterGrid(grid, pane.axes, w, h); });
    if (grid.peaks) PaintPeakLabels(painter, *grid.peaks, pane.axes, layout);
    if (grid.identification) PaintPeakNames(painter, grid.labels, Qt::AlignHCenter, pane.axes, layout);
}
