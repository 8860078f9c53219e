#include "utilities/raytrace/intersections.h"

#include "numerics/numericutilities.h"
#include "platform/files.h"
#include "platform/text.h"
#include "utilities/panes.h"

#include <unordered_map>

int Array_MOTER_location::ReadFile(const std::string& path)
{
    const std::optional<std::string> text = ReadWholeFile(path);
    if (!text) return -1;
    locations.clear();
    LineReader lines(*text);
    while (lines.Next()) {
        MOTER_point point;
        int number = 0;
        const char* next = ScanInt(number, ScanInt(point.ray, lines.line.c_str()));
        if (!next || !HasValue(point.ray) || !HasValue(number)) return -2;
        MOTER_location* location = FindLocation(number);
        if (!location && locations.size() == Capacity) return -4;
        if (!location) location = &locations.emplace_back(MOTER_location{number});
        for (double& value : point.coordinates) {
            if (!next) return -3;
            next = ScanDouble(value, next);
            value = FiniteOrNoValue(value);
        }
        location->points.push_back(point);
    }
    return lines.number;
}

MOTER_location* Array_MOTER_location::FindLocation(int number)
{
    const auto found = std::ranges::find(locations, number, &MOTER_location::number);
    return found == locations.end() ? nullptr : &*found;
}

ValueRange Array_MOTER_location::GetRange(int location, int coordinate) const
{
    ValueRange range;
    if (location >= 0 && location < std::ssize(locations))
        for (const MOTER_point& point : locations[location].points) range.Include(point.coordinates[coordinate]);
    return range;
}

int MOTER_struct_plot::Fill(const Array_MOTER_location& array)
{
    const ValueRange xValues = array.GetRange(x.location, x.coordinate),
                     yValues = array.GetRange(y.location, y.coordinate);
    if (xValues.IsEmpty()) return -1;
    if (yValues.IsEmpty()) return -2;
    xRange = xValues;
    yRange = yValues;
    dx = std::max(xRange.high - xRange.low, 0.01) / (n - 1);
    dy = std::max(yRange.high - yRange.low, 0.01) / (n - 1);
    cells.clear();
    for (int i = 0; i < n; ++i)
        for (int j = 0; j < n; ++j) cells.push_back({xRange.low + i * dx, dx / 2, yRange.low + j * dy, dy / 2, 0});

    // A ray may be lost between the locations. Points that share a number are paired from the end of the file.
    std::unordered_map<int, std::vector<double>> partners;
    for (const MOTER_point& point : array.locations[y.location].points)
        partners[point.ray].push_back(point.coordinates[y.coordinate]);
    const std::vector<MOTER_point>& points = array.locations[x.location].points;
    for (size_t k = points.size(); k-- > 0;) {
        const MOTER_point& point = points[k];
        std::vector<double>& ofRay = partners[point.ray];
        if (ofRay.empty()) continue;
        const double xValue = point.coordinates[x.coordinate], yValue = ofRay.back();
        ofRay.pop_back();
        if (!HasValue(xValue) || !HasValue(yValue)) continue;
        const int i = IndexWithin((xValue - xRange.low) / dx + 0.5, n - 1);
        ++cells[i * n + IndexWithin((yValue - yRange.low) / dy + 0.5, n - 1)].value;
    }
    return 1;
}

static void ShowPhaseSpace(TMyPlot& pane, const Array_MOTER_location& array, PhaseSpaceAxis xAxis, PhaseSpaceAxis yAxis)
{
    constexpr const char* titles[] = {"X  [cm]",         "X' (Theta) [mrad]", "Y  [cm]",
                                      "Y' (Phi) [mrad]", "Length [cm]",       "dP/P [%]"};
    const auto title = [&](PhaseSpaceAxis axis) {
        return Format("%s :  location %d", titles[axis.coordinate], array.locations.at(axis.location).number);
    };
    MOTER_struct_plot grid{xAxis, yAxis};
    grid.Fill(array);
    const double dx = grid.dx, dy = grid.dy;
    const ValueRange x = Widen(grid.xRange, 0, std::max(dx, 0.01)), y = Widen(grid.yRange, 0, std::max(dy, 0.01));
    pane.SetupAxes({title(xAxis), x}, {title(yAxis), y});
    ColourScale& colours = pane.SetCellValues(std::move(grid.cells), Scale::Linear).colours;
    colours.linearBase = colours.linearStep = 1;
    pane.gate = Contour::Rectangle(x.low + 0.2 * dx, y.low + 0.2 * dy, x.high - 0.2 * dx, y.high - 0.2 * dy);
    pane.ComputeContourStats();
}

constexpr char Title[] = "MOTER PHASE SPACE plot";

static std::string FileLine(const std::string& file) { return "MOTER intersection file: \"" + file + "\""; }

Plot MakePhaseSpacePlot(const Array_MOTER_location& array, PhaseSpaceAxis x, PhaseSpaceAxis y, const std::string& file)
{
    Plot plot{PlotKind::Chart, Title};
    TMyPlot& pane = plot.AddPane({0, 1000, 900, 0});
    pane.unit = "evnt";
    ShowPhaseSpace(pane, array, x, y);
    plot.lines[0] = FileLine(file);
    plot.lines[1] = pane.axes.x.title;
    plot.lines[2] = pane.axes.y.title;
    return plot;
}

Plot MakeSixPhaseSpacePlots(const Array_MOTER_location& array, int xLocation, int yLocation, const std::string& file)
{
    constexpr struct { const char* title; int x, y; } pairs[] = {
        {"X  vs  X '", 0, 1},   {"Y  vs  Y '", 2, 3}, {"X  vs  dP/P", 0, 5},
        {"X ' vs  dP/P", 1, 5}, {"X  vs  Y", 0, 2},   {"X  vs  L", 0, 4}};
    Plot plot{PlotKind::Chart, Title};
    for (const auto& [title, x, y] : pairs) {
        TMyPlot& pane = plot.AddPane(SixPanes[plot.panes.size()]);
        pane.title = title;
        pane.unit = " ";
        ShowPhaseSpace(pane, array, {xLocation, x}, {yLocation, y});
    }
    plot.lines[1] = FileLine(file);
    plot.maximised = true;
    return plot;
}
