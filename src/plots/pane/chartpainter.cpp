/*
 * Draws a cell map in layers: the background of known nuclei, the cells in the colour of their
 * level or class, borders, texts, and crossed circles on top. PaintContent keeps a PaintedCell for
 * each cell it fills and hands the list to PaintLabels, which builds one CellLine for names and
 * one for values. A CellLine measures the texts of all those cells first, so that one size of
 * letters suits them all, and then draws them singly by index.
 */
#include "experiment/windowsettings.h"
#include "nucdata/element.h"
#include "plots/pane/painters.h"
#include "plots/pane/text.h"
#include "ui/markup.h"
#include "ui/picture.h"

#include <QtWidgets>

using namespace PlotColour;

namespace {

// Points into the cells of the map and must not outlive it. The place is that of the whole cell,
// even if a smaller square was filled; inverted letters are derived from the colour.
struct PaintedCell {
    const MapCell* cell;
    QRectF place;
    Colour colour;
};

// One of the two lines in the cells. Its letters follow the size of the largest cell, and all of them fit into it.
class CellLine {
public:
    CellLine(const TextStyle& style, QSizeF cell, double leastSize,
             const std::function<std::vector<QString>()>& makeTexts)
        : style(style), font(PlotFont(DrawnSize, style.bold))
    {
        constexpr double shares[] = {0.07, 0.12, 0.18, 0.24, 0.30, 0.36, 0.42, 0.50, 0.60, 0.75};
        const auto share = [&](int index) { return shares[std::clamp(index, -3, 6) + 3]; };
        // Reads the height as it is when called, hence the two calls. Show 0 is always on, 1
        // depends on the size of the letters, and other values are off. The first call spares the
        // making of texts that would be too small.
        const auto isShown = [&] { return style.show == 0 || (style.show == 1 && high * DrawnSize >= leastSize); };
        // Index 0 stands for a share of 0.24, so a cell 100 high gets letters of 24 and a scale of
        // 0.75. Cells above 200 count as 200.
        high = std::min(cell.height() * share(style.height), 200 * share(style.height)) / DrawnSize;
        if (!isShown()) return;
        font.setItalic(style.italic);
        font.setUnderline(style.underline);
        texts = makeTexts();

        double widest = 1;
        for (const QString& text : texts) widest = std::max(widest, MarkupWidth(text, font));
        const double wanted = high * share(style.width) / share(0);
        wide = std::min(wanted, 0.88 * cell.width() / widest);
        width = wide * widest;
        // A text that is too long narrows the letters first. If they would keep 0.35 of the wanted
        // width, the height is halved too, which leaves 0.7 of their proportions. As this may
        // bring them below the least size, the test is repeated.
        high *= std::min(1., wide / wanted / 0.7);    // narrowed by three tenths at most
        if (!isShown()) texts.clear();
    }
    bool IsShown() const { return !texts.empty(); }
    bool FitsInto(double room) const { return !IsShown() || width <= room; }

    void Paint(QPainter& painter, size_t index, QPointF centre, Colour ground) const
    {
        const QTransform before = painter.transform();
        painter.translate(centre);
        painter.scale(wide, high);
        const double top = 0.35 * DrawnSize - QFontMetricsF(font).ascent(), halo = DrawnSize / 12.;
        const auto write = [&](Colour colour, double right = 0, double down = 0) {
            painter.setPen(ToColor(colour));
            DrawMarkupText(painter, {right * halo, top + down * halo}, texts[index], font, Qt::AlignHCenter);
        };
        // Style 2 sets black letters on a white shadow to the lower right, 3 the reverse. Style 5
        // has a white edge at the upper left and a black one at the lower right. The letters come
        // last, over their shadows.
        if (style.colour == 2 || style.colour == 3)
            for (double shift : {0.33, 0.66, 1.}) write(style.colour == 2 ? White : Black, shift, shift);
        if (style.colour == 5)
            for (double shift : {-0.4, 0.4})
                for (QPointF way : {QPointF(1, 0), QPointF(1, 1), QPointF(0, 1)})
                    write(shift < 0 ? White : Black, shift * way.x(), shift * way.y());
        write(style.colour >= 4  ? Colour{255 - ground.red, 255 - ground.green, 255 - ground.blue}
              : style.colour % 2 ? White
                                 : Black);
        painter.setTransform(before);
    }

    const TextStyle style;

private:
    static constexpr int DrawnSize = 32;    // scaled from there, since sizes of fonts are whole numbers
    QFont font;
    double wide = 0, high = 0;    // scales of the letters
    double width = 0;             // of the longest text
    std::vector<QString> texts;
};

void PaintLabels(QPainter& painter, std::vector<PaintedCell> cells, const CellMap& map, const TMyPlot& pane,
                 const PaneLayout& layout)
{
    // The frame cuts the outer cells of most charts: their texts stand in what is left of them.
    for (PaintedCell& c : cells) c.place &= layout.frame;
    // Has to come before the texts are made: they are stored in the order of the cells that
    // remain, and Paint finds them by the same index.
    std::erase_if(cells, [](const PaintedCell& c) { return c.place.isEmpty(); });
    QSizeF largest(0, 0);
    for (const PaintedCell& c : cells) largest = largest.expandedTo(c.place.size());

    const auto textsBy = [&](std::function<std::string(const MapCell&)> write) {
        // Delays the work until a CellLine knows that it may be shown. The cells are held by
        // reference, so the result is usable only within this function.
        return [&cells, write] {
            std::vector<QString> texts;
            for (const PaintedCell& c : cells) texts.push_back(QString::fromStdString(write(*c.cell)));
            return texts;
        };
    };
    IdentTextOptions options = map.texts.value_or(IdentTextOptions());
    if (map.xAxisKind < 0 || map.yAxisKind < 0) options.labelStyle.show = 2;
    const double leastSize = std::max(6 / GetPixelsPerUnit(painter), 0.5);
    const CellLine name(options.labelStyle, largest, leastSize, textsBy([&](const MapCell& cell) {
        Celement nucleus;
        return map.FindNucleus(cell, nucleus) ? nucleus.GetName(10) : "";
    }));
    const CellLine value(options.valueStyle, largest, leastSize,
                         textsBy([&](const MapCell& cell) { return MakeCellValueText(map, cell, pane.unit); }));

    const double height = std::min(largest.height(), 200.);
    for (size_t i = 0; i < cells.size(); ++i) {
        const auto paint = [&](const CellLine& line, double up) {
            // Positive is up. In a cell 50 high with both lines, the name stands 9 above the
            // centre and the value 10 below, before the style shifts them by twentieths of the
            // height.
            const QPointF shift(0, (up + line.style.shift / 20.) * height);
            if (line.IsShown()) line.Paint(painter, i, cells[i].place.center() - shift, cells[i].colour);
        };
        // Not in a sliver at the frame, nor in a cell that a logarithmic axis has shrunk.
        const QSizeF room = cells[i].place.size();
        if (!name.FitsInto(room.width()) || !value.FitsInto(room.width()) || room.height() < 0.7 * height) continue;
        paint(name, value.IsShown() ? 0.18 : 0);
        paint(value, name.IsShown() ? -0.2 : 0);
    }
}

void PaintRegions(QPainter& painter, const CellMap& map, const PlotAxes& axes, const PaneLayout& layout)
{
    const ColourScale greys{.colour = false};
    painter.setPen(QPen(ToColor(greys.GetColour(11)), layout.unit));
    painter.setBrush(ToColor(greys.GetColour(1)));
    for (const auto& [x, y, radius] : map.regions) {
        const QRectF square = layout.ToRect(axes, x, radius, y, radius);
        painter.drawEllipse(square);
        painter.drawLine(square.topLeft(), square.bottomRight());
        painter.drawLine(square.topRight(), square.bottomLeft());
    }
}

}    // namespace

void PaintContent(QPainter& painter, const CellMap& map, const TMyPlot& pane, const PaneLayout& layout)
{
    const QRectF near = layout.frame.adjusted(-5, -5, 5, 5);
    const double pixel = 1 / GetPixelsPerUnit(painter);
    const auto placeOf = [&](const MapCell& cell) {
        QRectF place = layout.ToRect(pane.axes, cell.x, cell.halfWidth, cell.y, cell.halfHeight);
        if (!place.isEmpty()) place.setSize(place.size().expandedTo({pixel, pixel}));
        return place;
    };
    painter.setRenderHint(QPainter::Antialiasing, false);    // or seams show between the cells
    if (map.showKnownNuclei)
        for (const MapCell& cell : map.knownNuclei)
            if (const QRectF place = placeOf(cell) & near; !place.isEmpty())
                painter.fillRect(place, ToColor(WindowOptions().chartBackground));

    const std::vector<double> levels = map.colours.GetLevels();
    const int levelCount = map.byClass ? map.classes.size() : levels.size();
    const bool borders = map.texts && map.texts->cellBorders;
    std::vector<PaintedCell> painted;
    QList<QRectF> outlines;
    for (size_t i = 0; i < map.cells.size(); ++i) {
        const MapCell& cell = map.cells[i];
        const QRectF place = placeOf(cell);
        // A cell without an entry in the list of classes gets -1 and is left out, like one whose
        // level is out of range.
        const int level = !map.byClass                 ? FindLevel(levels, cell.value)
                          : i < map.cellClasses.size() ? map.cellClasses[i]
                                                       : -1;
        if (level < 0 || level >= levelCount || !place.intersects(near)) continue;
        // Sized cells without colour all take the last grey, since their size tells the level: of
        // 10 levels, level 4 fills half the width and half the height, and level 9 the whole cell.
        const bool black = map.sizedCells && !map.colours.colour;
        const Colour colour =
            map.byClass ? map.classes[level].colour : map.colours.GetColour(black ? levelCount - 1 : level);
        QRectF filled = place;
        if (map.sizedCells) {
            filled.setSize(place.size() * (level + 1) / levelCount);
            filled.moveCenter(place.center());
        }
        painter.fillRect(filled & near, ToColor(colour));
        // Drawn after the loop, or a neighbour filled later would cover part of the border.
        if (borders) outlines << (filled & near);
        painted.push_back({&cell, place, colour});
    }
    if (borders) {
        painter.setPen(QPen(ToColor(map.texts->borderColour), std::max(pixel, 0.25)));
        painter.setBrush(Qt::NoBrush);
        painter.drawRects(outlines);
    }
    painter.setRenderHint(QPainter::Antialiasing);
    PaintLabels(painter, std::move(painted), map, pane, layout);
    PaintRegions(painter, map, pane.axes, layout);
}
