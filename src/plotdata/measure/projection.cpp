/*
 * Sums the content of a two-dimensional pane onto one axis and makes a one-dimensional plot of it.
 * Project chooses the summation by content, ProjectGrid for regular bins and ProjectCells for
 * cells placed one by one; both keep what is in view or, for a contour projection, what is inside
 * the gate. MakeProjectionPlot projects the first pane and takes titles, limits and scale from it.
 */
#include "plotdata/measure/projection.h"

#include "plotdata/drawing/raster.h"

#include <algorithm>
#include <map>

static bool IsOntoX(Projection which) { return which == Projection::WindowX || which == Projection::ContourX; }
// Relies on the order of the enumerators: both contour values must stay behind the window ones.
static bool IsGated(Projection which) { return which >= Projection::ContourX; }

static std::optional<Curve> ProjectGrid(const CountGrid& grid, const TMyPlot& pane, Projection which)
{
    if (grid.GetColumns() == 0 || grid.GetRows() == 0) return {};
    const bool ontoX = IsOntoX(which), gated = IsGated(which);
    Curve curve(" ");
    // A zero for each bin first, so that the sums below can be indexed by column or row.
    for (int i = 0; i < (ontoX ? grid.GetColumns() : grid.GetRows()); ++i)
        curve.Add(ontoX ? grid.GetX(i) : grid.GetY(i), 0);

    const BinSpan columns = FindColumnsInView(grid, pane.axes.x), rows = FindRowsInView(grid, pane.axes.y);
    // A density must be multiplied by the bin size along the direction summed over: 3 and 5 in
    // bins 0.5 high give 4 per unit of x.
    const double across = grid.holds != CountGrid::Holds::Density ? 1
                          : ontoX                                 ? grid.GetBinHeight()
                                                                  : grid.GetBinWidth();
    grid.ForEachBin([&](double x, double y, double content) {
        const int column = grid.FindColumn(x), row = grid.FindRow(y);
        // The end of a span is exclusive. A gate replaces the view, so gated bins count even when
        // zoomed out of sight.
        const bool inView = column >= columns.first && column < columns.end && row >= rows.first && row < rows.end;
        if (column >= 0 && row >= 0 && (gated ? pane.gate->IsInside(x, y) : inView))
            curve.y[ontoX ? column : row] += content * across;
    });
    return curve;
}

static std::optional<Curve> ProjectCells(const CellMap& map, const TMyPlot& pane, Projection which)
{
    const bool ontoX = IsOntoX(which);
    double width = 0;
    // The widest cell sets the step for the empty bins below; without any width there is no step
    // and no curve.
    for (const MapCell& cell : map.cells) width = std::max(width, 2 * (ontoX ? cell.halfWidth : cell.halfHeight));
    if (width == 0) return {};

    std::map<double, double> sums;
    map.ForEachBin([&](double x, double y, double value) {
        if (IsGated(which) ? !pane.gate->IsInside(x, y) : !pane.axes.Contains(x, y)) return;
        const double at = ontoX ? x : y, rounding = 1e-9 * width;
        // Positions within a billionth of the width share one sum, under the key that came first.
        // With width 1, cells at 5 and 5.0000000001 are one point.
        const auto same = sums.lower_bound(at - rounding);
        (same != sums.end() && same->first <= at + rounding ? same->second : sums[at]) += value;
    });

    // Empty bins between the cells, and out to the limits of the axis.
    const PlotAxis& axis = ontoX ? pane.axes.x : pane.axes.y;
    // One zero at the low limit keeps sums.begin() valid; the loops below then fill the axis with
    // zeros.
    if (sums.empty()) sums[axis.GetLow()] = 0;
    // The small addend keeps a quotient such as 2.9999999 from being cut to 2. The clamp turns
    // negative lengths into 0 bins and limits each gap to 1000.
    const auto binsIn = [=](double length) { return static_cast<int>(std::clamp(length / width + 1e-6, 0., 1000.)); };
    Curve curve(" ");
    const double first = sums.begin()->first;
    for (int i = binsIn(first - axis.GetLow()); i > 0; --i) curve.Add(first - i * width, 0);
    for (auto at = sums.begin(); at != sums.end(); ++at) {
        curve.Add(at->first, at->second);
        const auto next = std::next(at);
        // Half a width stays free before the next sum: with width 1, sums at 3 and 6 leave 2.5,
        // hence zeros at 4 and 5.
        const int empty = binsIn((next == sums.end() ? axis.GetHigh() : next->first - width / 2) - at->first);
        for (int i = 1; i <= empty; ++i) curve.Add(at->first + i * width, 0);
    }
    return curve;
}

std::optional<Curve> Project(const TMyPlot& pane, Projection which)
{
    // Both helpers dereference the gate unasked, so it must be checked here.
    if (IsGated(which) && !pane.gate) return {};
    if (const auto* grid = std::get_if<CountGrid>(&pane.content)) return ProjectGrid(*grid, pane, which);
    if (const auto* map = std::get_if<CellMap>(&pane.content)) return ProjectCells(*map, pane, which);
    return {};
}

std::optional<Plot> MakeProjectionPlot(const Plot& plot, Projection which)
{
    if (plot.panes.empty()) return {};
    const TMyPlot& source = plot.panes.front();
    std::optional<Curve> curve = Project(source, which);
    if (!curve) return {};

    const PlotAxis& axis = IsOntoX(which) ? source.axes.x : source.axes.y;
    const std::string title = axis.title + (IsGated(which) ? ":  contour" : ":  window") + " projection";
    Plot result{PlotKind::Curves, plot.title,
                {plot.lines[0].empty() ? title : title + " --- " + plot.lines[0], plot.lines[1], plot.lines[2]}};
    TMyPlot& pane = result.AddPane();
    const auto* grid = std::get_if<CountGrid>(&source.content);
    if (grid && grid->legend) {
        ClassLegendMode29 legend = *grid->legend;
        legend.mode = IsOntoX(which) ? ClassLegendMode29::PerX : ClassLegendMode29::PerY;
        pane.title = legend.MakeTitle();
    }

    const std::vector<double>& x = curve->x;
    // The axis reaches half a step beyond the outer points, so that the end bins show in full
    // width: points 0 to 10 in steps of 1 give -0.5 to 10.5.
    const double below = x.size() > 1 ? (x[1] - x[0]) / 2 : 0.5,
                 above = x.size() > 1 ? (x.back() - x.end()[-2]) / 2 : 0.5;
    const auto [least, most] = std::ranges::minmax(curve->y);
    // Project has succeeded, so content that is no grid is a cell map here, and its colour scale
    // decides on a logarithmic y axis.
    const bool log = !grid && source.FindColourScale()->IsLog();
    // Sums from 10 to 50 give 8 to 60, and a least one of -5 gives -6. The 1e-40 keeps the range
    // open when all sums are zero.
    pane.SetupAxes(
        {title, {x.front() - below, x.back() + above}},
        {" ", {least * (least > 0 ? 0.8 : 1.2), std::max(1.2 * most, 1e-40)}, log ? Scale::Log : Scale::Linear},
        Headroom::Wide);
    // x refers into the curve, so it may be moved only after the limits have been taken.
    pane.SetSingleCurve(std::move(*curve), {Legend::None, true, CurveMethod::HorizontalSteps}).spectrum = true;
    return result;
}
