/*
 * Makes the texts in and beside a pane: the colour legend, the values in cells, the readout at the
 * cursor and the statistics boxes. The kind of content in the pane decides which lines appear and
 * how their numbers are written. Nothing is drawn here and nothing is kept between calls; the
 * callers get strings, or lines with a colour.
 */
#include "plotdata/drawing/maptexts.h"

#include "nucdata/decay/halflife.h"
#include "platform/text.h"
#include "plotdata/drawing/raster.h"

#include <algorithm>

using namespace PlotColour;

static std::string Tidy(const char* format, double value) { return TidyNumberText(Format(format, value)); }

// ---------------------------------------------------------------- colour legend

namespace {

struct LevelFormat {
    bool exponent;
    int decimals;
};
constexpr LevelFormat WholeLevels{false, 0}, OneDigitLevels{true, 0}, TwoDigitLevels{true, 1};

}    // namespace

// Picks the number format by size. On a linear scale 12.34 gets one decimal and 0.5 three, while
// numbers over 1e5 or under 0.01 get an exponent. On a logarithmic one logFormat holds up to 1e8.
static std::string WriteLevel(const ColourScale& colours, double level, LevelFormat logFormat, int moreDecimals)
{
    const double size = std::abs(level);
    // A level this small beside the step is a rounding leftover of 0 and would otherwise be
    // written with an exponent.
    if (!colours.IsLog() && size <= 1e-9 * std::abs(colours.linearStep)) return "0";
    const LevelFormat format = size > (colours.IsLog() ? 1e8 : 1e5) ? OneDigitLevels
                               : colours.IsLog()                    ? logFormat
                               : size < 0.01                        ? TwoDigitLevels
                                                                    : LevelFormat{false, size >= 10 ? 1 : 3};
    return TidyNumberText(Format(format.exponent ? "%.*e" : "%.*f", format.decimals + moreDecimals, level));
}

// With more digits where neighbouring levels would read the same.
static std::vector<LegendBox> MakeBoxes(const ColourScale& colours, const std::vector<double>& levels,
                                        LevelFormat logFormat)
{
    // Levels 12.31 and 12.34 both read 12.3 at first; one more decimal, given to all levels, tells
    // them apart.
    for (int moreDecimals = 0;; ++moreDecimals) {
        std::vector<LegendBox> boxes;
        bool apart = true;
        for (size_t i = 0; i < levels.size(); ++i) {
            boxes.push_back({colours.GetColour(i), WriteLevel(colours, levels[i], logFormat, moreDecimals)});
            // Equal levels may read the same, as no number of decimals could part them. Levels
            // that differ by too little are given up after four more decimals.
            apart &= i == 0 || boxes[i].text != boxes[i - 1].text || levels[i] == levels[i - 1];
        }
        if (apart || moreDecimals == 4) return boxes;
    }
}

std::vector<LegendBox> MakeColourLegend(const TMyPlot& pane)
{
    if (const auto* map = std::get_if<CellMap>(&pane.content)) {
        if (!map->byClass) return MakeBoxes(map->colours, map->colours.GetLevels(), OneDigitLevels);
        std::vector<LegendBox> boxes;
        // A class without a name is written as its number, counted from 1.
        for (const color35_class& entry : map->classes)
            boxes.push_back({entry.colour, entry.name.empty() ? std::to_string(boxes.size() + 1) : entry.name});
        return boxes;
    }
    if (const auto* map = std::get_if<PeakMap>(&pane.content))
        return MakeBoxes(map->colours, map->colours.GetLevels(), map->found ? WholeLevels : OneDigitLevels);
    if (const auto* grid = std::get_if<CountGrid>(&pane.content))
        return MakeBoxes(grid->colours, grid->GetLevels(),
                         grid->holds == CountGrid::Holds::Density ? TwoDigitLevels : WholeLevels);
    return {};
}

std::string GetValueUnit(const TMyPlot& pane)
{
    if (const auto* grid = std::get_if<CountGrid>(&pane.content))    // the title of a density names its units
        return grid->holds == CountGrid::Holds::Density ? "" : "counts";
    return Trim(pane.unit);
}

bool HasScaleArrows(const TMyPlot& pane)
{
    if (const auto* map = std::get_if<CellMap>(&pane.content)) return !map->byClass;
    if (const auto* grid = std::get_if<CountGrid>(&pane.content)) return grid->holds == CountGrid::Holds::Density;
    return std::holds_alternative<PeakMap>(pane.content);
}

// ---------------------------------------------------------------- values of cells

static std::string WriteValue(const CellMap& map, double value)
{
    return Tidy(map.colours.IsLog() || std::abs(value) > 100000 ? "%.1e" : value <= 10 ? "%.3f" : "%.1f", value);
}

// A label goes first, then a share in per cent, and only without either the value of the cell. The
// first two need showCellLabels.
std::string MakeCellValueText(const CellMap& map, const MapCell& cell, const std::string& unit)
{
    const IdentTextOptions texts = map.texts.value_or(IdentTextOptions());
    if (map.showCellLabels && !cell.label.empty()) return cell.label;
    // Smaller shares get more decimals: 54.32 gives 54.3%, 0.5 gives 0.50% and 0.005 gives
    // 5.0e-03%.
    if (const double share = cell.extra; map.showCellLabels && share > 0)
        return Format(share >= 99.995 ? "%.0f%%"
                      : share > 1     ? "%.1f%%"
                      : share > 0.1   ? "%.2f%%"
                      : share > 0.01  ? "%.3f%%"
                                      : "%.1e%%",
                      share);
    std::string text = WriteValue(map, cell.value), unitText = unit;
    // The half-life replaces both the number and the unit, so the unit handed in is not used here.
    if (map.showCellLabels && texts.halfLifeUnits) {
        double value = 0;
        unitText = HalfLifeToDisplayUnit(cell.value, value);
        // Two results are no plain numbers: -776 is written as "< 1", and a missing value as a
        // blank.
        text = value == -776 ? "< 1" : HasValue(value) ? Tidy("%.2f", value) : " ";
    }
    if (texts.showDimension) text += ' ' + unitText;
    // Has to follow the adding of the unit, which it shortens: "5 sec" becomes "5 s".
    if (map.showCellLabels && texts.secondAs && text.ends_with("sec")) text.resize(text.size() - 2);
    return text;
}

// ---------------------------------------------------------------- readout

static std::vector<RateLine> ReadPeaks(const PeakMap& map, const PlotAxes& axes, double x, double y)
{
    // Three empty lines hold the place of the name and the intensity, so X and Y stay on the same
    // lines with or without a peak.
    std::vector<RateLine> lines{{}, {}, {}};
    if (const int found = map.FindPeak(x, y); found >= 0) {
        const MapPeak& peak = map.peaks[found];
        lines = {{peak.name, Red}, {"Events:", Blue}, {Tidy("%.3e", peak.value)}};
        // From here on X, Y and the channels are those of the peak's centre, not of the cursor.
        x = peak.x;
        y = peak.y;
    }
    lines.push_back({"X=" + Tidy("%.4g", x)});
    lines.push_back({"Y=" + Tidy("%.4g", y)});
    if (map.found) return lines;
    lines.push_back({"Channels:", Blue, 1});
    const auto channel = [](const char* name, const PlotAxis& axis, double value) {
        // The empty line keeps the Y channel in its place when only X has no calibration.
        if (!axis.calibration) return RateLine{"", Black, 1};
        const double number = std::round(axis.calibration->calibration.ToChannel(value)) + 0.;    // never "-0"
        return RateLine{name + Format("%.0f", number), Black, 1};
    };
    lines.push_back(channel("X=", axes.x, x));
    lines.push_back(channel("Y=", axes.y, y));
    return lines;
}

static std::vector<RateLine> ReadCells(const CellMap& map, const TMyPlot& pane, double x, double y)
{
    const double least = map.colours.GetZMin();
    // Edges belong to the cell, so on a shared edge the first in the list wins. A cell with a
    // value below GetZMin counts as absent, and the coordinates are shown instead.
    const auto cell = std::ranges::find_if(map.cells, [=](const MapCell& c) {
        return std::abs(x - c.x) <= c.halfWidth && std::abs(y - c.y) <= c.halfHeight && c.value >= least;
    });
    const auto place = [](const PlotAxis& axis, double value) {
        return RateLine{StripDollarSigns(axis.title).substr(0, 3) + '=' + NumberText("%.1f", value)};
    };
    if (cell == map.cells.end()) return {place(pane.axes.x, x), place(pane.axes.y, y)};
    Celement nucleus;
    return {{map.FindNucleus(*cell, nucleus) ? nucleus.GetName(10) : "", Red},
            {WriteValue(map, cell->value) + ' ' + pane.unit}};
}

std::vector<RateLine> MakeReadout(const TMyPlot& pane, double x, double y)
{
    // Where FindPeaks gives a map, cells are not looked at. Content that is neither gets just the
    // two coordinates.
    if (const PeakMap* peaks = pane.FindPeaks()) return ReadPeaks(*peaks, pane.axes, x, y);
    if (const auto* map = std::get_if<CellMap>(&pane.content)) return ReadCells(*map, pane, x, y);
    return {{Tidy("%.4e", x)}, {Tidy("%.4e", y)}};
}

// ---------------------------------------------------------------- boxes

// Counts are whole numbers, those of weighted rays need not be.
static std::string WriteCount(const char* format, double count)
{
    // Below 1e15 a double still holds whole numbers exactly, so 1234567 is written out and not as
    // 1.23e+06. Infinity fails the limit and goes to the given format.
    return Format(count == std::floor(count) && count < 1e15 ? "%.0f" : format, count);
}

std::vector<RateLine> MakeContourLines(const TMyPlot& pane)
{
    if (!pane.gate || !pane.gate->closed) return {};
    const ContourStatistics& s = pane.gate->statistics;
    const auto* grid = std::get_if<CountGrid>(&pane.content);
    const bool density = grid && grid->holds == CountGrid::Holds::Density;
    return {{"Contour"},
            {density ? Format("Area  %.3g", s.area) : "Sum   " + WriteCount("%.3g", s.sum), Blue},
            {Format("Max  %8s", WriteCount("%g", s.maximum).c_str()), Blue},
            {Format("<X> %8g", s.meanX), Blue},
            {Format("<Y> %8g", s.meanY), Blue},
            {Format(" dX  %9g", s.widthX), Blue},
            {Format(" dY  %9g", s.widthY), Blue},
            {Format("XY   %.3e", s.momentXY), Blue}};
}

std::vector<RateLine> MakeWindowSumLines(const TMyPlot& pane)
{
    const auto* grid = std::get_if<CountGrid>(&pane.content);
    if (!grid || grid->holds != CountGrid::Holds::Spectrum) return {};
    // SumInView takes only bins that lie wholly in view, so the number changes with the axes.
    return {{"SUM", White}, {"in window", White}, {Format("%.0f", SumInView(*grid, pane.axes)), Red}};
}

// A title that is set wins; the legend of a grid only fills in for an empty one.
std::string GetPaneTitle(const TMyPlot& pane)
{
    const auto* grid = std::get_if<CountGrid>(&pane.content);
    return pane.title.empty() && grid && grid->legend ? grid->legend->MakeTitle() : pane.title;
}
