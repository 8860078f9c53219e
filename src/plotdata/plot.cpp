/*
 * Fills the panes of a plot and changes them afterwards. AddPane appends a pane, the setters give
 * it axes and content, and later calls rescale, swap or recolour it. What depends on the content
 * goes through the variant: std::visit hands the call to the type held, and get_if picks out types
 * that need their own treatment. New content destroys the old, so references from the setters and
 * pointers from the Find methods last only until then.
 */
#include "plotdata/plot.h"

#include "platform/options.h"
#include "platform/text.h"

#include <algorithm>
#include <utility>

BlockPlotPosition::BlockPlotPosition(int kind, std::string name, double x1, double x2, double y1, double y2)
    : kind(kind), name(std::move(name)), x1(std::min(x1, x2)), x2(std::max(x1, x2)), y1(y1), y2(y2)
{
    // A NoValue stands for the edge of the frame and has to stay on its side, so only two real
    // numbers are put in order. The parameters hide the members, hence this->.
    if (HasValue(y1) && HasValue(y2) && y1 > y2) std::swap(this->y1, this->y2);
}

BlockPlotPosition BlockPlotPosition::OfTracedBlock(int tracedKind, std::string name, double start, double end,
                                                   double halfAperture)
{
    // Indexed by tracedKind, so the order of the entries matters. Kind 3 gives 6; a kind outside 0
    // to 17 uses entry 7, which gives 8.
    constexpr int classes[] = {4, 5, 11, 6, 6, 6, 6, 8, 7, 7, 1, 10, 2, 3, 6, 12, 12, 12};
    const double half = halfAperture > 0 ? halfAperture : 10000;
    constexpr int drift = 7;
    const bool known = tracedKind >= 0 && tracedKind < std::ssize(classes);
    return {classes[known ? tracedKind : drift], std::move(name), start, end, -half, half};
}

void TMyPlot::SetupAxes(AxisScale x, AxisScale y, Headroom headroom)
{
    axes.x.title = std::move(x.title);
    axes.y.title = std::move(y.title);
    // Only the y range gets headroom; the x range is used as given.
    axes.Set(x.range, x.scale, AddHeadroom(y.range, headroom), y.scale);
}

CurveSet& TMyPlot::SetCurves(std::vector<Curve> curves, CurveStyle style)
{
    CurveSet& set = content.emplace<CurveSet>();
    set.style = style;
    set.AddCurves(std::move(curves));
    return set;
}

CurveSet& TMyPlot::SetSingleCurve(Curve curve, CurveStyle style)
{
    curve.settingFragment = true;
    return SetCurves({std::move(curve)}, style);
}

CellMap& TMyPlot::SetCellValues(std::vector<MapCell> cells, Scale colours)
{
    return content.emplace<CellMap>(std::move(cells), colours);
}

bool TMyPlot::IsEmpty() const
{
    // Curves that consist of gaps alone count as empty.
    if (const auto* set = std::get_if<CurveSet>(&content))
        return std::ranges::none_of(set->curves, [](const Curve& curve) {
            for (int i = 0; i < curve.GetCount(); ++i)
                if (curve.HasPoint(i)) return true;
            return false;
        });
    if (const auto* map = std::get_if<CellMap>(&content)) return map->cells.empty();
    // Null for a grid without a peak list, which therefore does not count as empty.
    const PeakMap* const map = FindPeaks();
    return map && map->peaks.empty();
}

void TMyPlot::ScaleYMax(double factor)
{
    // Starts from the home range, not from a zoomed view, so calls add up: a factor of 0.5 applied
    // twice takes a high limit of 100 to 25.
    const ValueRange home = axes.y.GetHome();
    axes.y.SetHome({home.low, factor * home.high}, axes.y.GetScale());
    axes.ResetZoom();
}

void TMyPlot::SwapAxes()
{
    // Content, axes, markers, blocks and gate share the same coordinates and must all turn
    // together; anything new in the pane that holds coordinates has to be swapped here too.
    std::visit([](auto& data) { data.SwapAxes(); }, content);
    axes.Swap();
    std::swap(xMarker, yMarker);
    for (BlockPlotPosition& block : blocks) {
        std::swap(block.x1, block.y1);
        std::swap(block.x2, block.y2);
    }
    if (gate) gate->SwapAxes();
}

void TMyPlot::ToggleLogScale()
{
    std::visit([this](auto& data) { data.ToggleLogScale(axes); }, content);
}

void TMyPlot::ToggleColour()
{
    std::visit([](auto& data) { data.ToggleColour(); }, content);
}

template <class Map> static ContourStatistics MeasureInside(const Map& map, const Contour& gate)
{
    ValueRange across, up;
    for (const cPoint& corner : gate.GetPoints()) across.Include(corner.x), up.Include(corner.y);

    // Moments about the middle of the gate keep their digits far from the origin.
    const double x0 = (across.low + across.high) / 2, y0 = (up.low + up.high) / 2;
    ContourStatistics s;
    double sx = 0, sy = 0, sxx = 0, syy = 0, sxy = 0;
    map.ForEachBin([&](double x, double y, double w) {
        // The rectangle around the gate spares most distant bins the costlier test against the
        // contour.
        if (x < across.low || x > across.high || y < up.low || y > up.high || !gate.IsInside(x, y)) return;
        // Must come before the shift below, so that the place of the maximum is kept in the
        // coordinates of the plot.
        if (w > s.maximum) s.maximum = w, s.xOfMaximum = x, s.yOfMaximum = y;
        x -= x0, y -= y0;
        s.sum += w;
        sx += w * x, sy += w * y, sxx += w * x * x, syy += w * y * y, sxy += w * x * y;
    });
    // The means divide by the sum; one that is zero, negative or NaN gives blank statistics,
    // without even the maximum.
    if (!(s.sum > 0)) return {};
    sx /= s.sum, sy /= s.sum;
    // What is left of a square by rounding alone is no width.
    const auto spread = [](double square, double product) {
        return std::abs(square - product) > 1e-14 * std::abs(square) ? square - product : 0;
    };
    s.meanX = x0 + sx;
    s.meanY = y0 + sy;
    // Mean square less squared mean: weights 1 and 3 at -1 and 1 from the middle give a mean of
    // 0.5 and 1 - 0.25 = 0.75, a width of 0.866. A negative difference becomes 0 before the root.
    s.widthX = std::sqrt(std::max(spread(sxx / s.sum, sx * sx), 0.));
    s.widthY = std::sqrt(std::max(spread(syy / s.sum, sy * sy), 0.));
    s.momentXY = spread(sxy / s.sum, sx * sy);
    return s;
}

void TMyPlot::ComputeContourStats()
{
    if (!gate || !gate->closed) return;
    // Cleared first, so that content without bins or cells does not keep the numbers of earlier
    // content.
    gate->statistics = {};
    if (const auto* map = std::get_if<CellMap>(&content)) gate->statistics = MeasureInside(*map, *gate);
    if (const auto* grid = std::get_if<CountGrid>(&content)) {
        gate->statistics = MeasureInside(*grid, *gate);
        // A density becomes an amount through the bin size: a sum of 300 in bins of 0.5 by 0.1
        // gives 15.
        if (grid->holds == CountGrid::Holds::Density)
            gate->statistics.area = gate->statistics.sum * grid->GetBinWidth() * grid->GetBinHeight();
    }
}

const PeakMap* TMyPlot::FindPeaks() const
{
    if (const auto* grid = std::get_if<CountGrid>(&content)) return grid->peaks ? &*grid->peaks : nullptr;
    return std::get_if<PeakMap>(&content);
}

// std::as_const selects the const overload; without it the function would call itself forever.
// Casting the const away is allowed because this object is not const.
PeakMap* TMyPlot::FindPeaks() { return const_cast<PeakMap*>(std::as_const(*this).FindPeaks()); }

const ColourScale* TMyPlot::FindColourScale() const
{
    return std::visit([](const auto& data) -> const ColourScale* {
        // Decided at compile time for each content type: one with a member named colours takes
        // part without further changes here.
        if constexpr (requires { data.colours; }) return &data.colours;
        else return nullptr;
    }, content);
}

ColourScale* TMyPlot::FindColourScale() { return const_cast<ColourScale*>(std::as_const(*this).FindColourScale()); }

OptionSummary OptionSummary::FromOptions(bool summed)
{
    static constexpr const char* mechanisms[] = {
        "Projectile Fragmentation", "Fusion -> Residual", "Fusion -> Fission", "Coulomb fission",
        "Abrasion-Fission (Low Ex)", "Abrasion-Fission (Mid Ex)", "Abrasion-Fission (High Ex)", "Two body reaction",
        "ISOL method", "Secondary Target ~1", "Secondary Target ~2", "Secondary Target ~3"};
    const OptionRecord& options = Options();
    OptionSummary summary;
    // With charge states on and mode 0, the listed numbers are joined by commas, as in "only
    // Z-Q=0,1,2".
    if (!options.chargeStatesOn) summary.charges = "without charge states";
    else if (options.plotChargeMode == 0) {
        summary.charges = "only Z-Q=";
        for (size_t i = 0; i < options.sectionElectrons.size(); ++i)
            AppendFormat(summary.charges, "%s%d", i ? "," : "", options.sectionElectrons[i]);
    } else
        summary.charges = options.plotChargeMode == 2 && summed ? "sum of charge states" : "all charge states separ.";

    // The clamp matches the 12 texts above, so a number beyond them shows the last one. A new
    // mechanism needs both a text and a higher limit.
    if (options.plotReactionMode == 0) summary.reactions = mechanisms[std::clamp(options.mechanism, 0, 11)];
    else if (options.plotReactionMode == 3) summary.reactions = "Coulomb energy";
    else summary.reactions = options.plotReactionMode == 2 && summed ? "sum of reactions" : "all reactions separ.";
    return summary;
}

TMyPlot& Plot::AddPane(PanePlace place)
{
    // An upper or right edge of 0 stands for the edge of the window.
    const auto near = [](double edge) { return std::abs(edge) < 1000 ? std::abs(edge) : 0; };
    // Signs are dropped, and 1000 or more means the outer edge: a left of 1200 becomes 0, a top of
    // 1200 stays at 1000. A 0 is kept at the left and bottom but becomes 1000 at the top and
    // right.
    const auto far = [](double edge) { return edge != 0 && std::abs(edge) < 1000 ? std::abs(edge) : 1000; };
    // Appending to a deque leaves references to earlier panes valid, so a caller can hold several
    // while adding more.
    TMyPlot& pane = panes.emplace_back();
    pane.place = {near(place.left), far(place.top), far(place.right), near(place.bottom)};
    return pane;
}
