/*
 * Writes the content of a pane as tab-separated columns, and a peak map also as a comma-separated
 * list. WriteTable lets std::visit choose the WriteContent overload for the type held: curves give
 * either their own points or values interpolated at shared abscissae, peaks a row each, and other
 * content a row per bin. For curves, WriteAbscissa adapts the digits to the distance between
 * neighbours.
 */
#include "plotdata/measure/tables.h"

#include "platform/text.h"
#include "plotdata/drawing/interpolation.h"
#include "plotdata/drawing/maptexts.h"
#include "plotdata/drawing/ticks.h"

#include <algorithm>

// Six decimals, unless they would lose the number or the step to its neighbour.
static std::string WriteAbscissa(double x, double step)
{
    if (!HasValue(FiniteOrNoValue(x))) return "-";
    // A thousandth of the step or of the value, whichever is smaller. For 0.0000123 without a step
    // this is 1.23e-8; "%f" gives 0.000012, which is 3e-7 off, so FormatWithin takes over. A zero
    // has tolerance 0, which "0.000000" meets exactly.
    const double tolerance = 1e-3 * (step > 0 ? std::min(std::abs(x), step) : std::abs(x));
    const std::string text = Format("%f", x);
    return std::abs(x) < 1e15 && std::abs(std::strtod(text.c_str(), nullptr) - x) <= tolerance
               ? text
               : FormatWithin(x, tolerance, 6);
}

// A pair of columns for each curve.
static std::string WritePoints(const std::vector<const Curve*>& curves, const std::string& xTitle)
{
    std::string text;
    int rows = 0;
    for (int number = 1; const Curve* curve : curves) {
        const std::string name = curve->legend == " " ? "Y" : curve->legend;
        text += xTitle + (curves.size() > 1 ? std::to_string(number++) : "") + '\t' + name + '\t';
        if (!curve->yError.empty()) text += "ERR_" + name + '\t';
        // The longest curve sets the number of rows; shorter ones are filled up with dashes to
        // keep the columns aligned.
        rows = std::max(rows, curve->GetCount());
    }
    text += '\n';
    for (int k = 0; k < rows; ++k, text += '\n')
        for (const Curve* curve : curves) {
            if (k < curve->GetCount()) {
                // The first point takes its right neighbour, index 1. A lone point is its own
                // neighbour, so the step is 0 and the tolerance depends on the value alone.
                const int neighbour = k > 0 ? k - 1 : curve->GetCount() > 1;
                text += WriteAbscissa(curve->x[k], std::abs(curve->x[k] - curve->x[neighbour])) + '\t';
                text += curve->HasPoint(k) ? Format("%-10g\t", curve->y[k] * curve->weight) : "-\t";
            } else
                text += "-\t-\t";
            // Must agree with the test for the ERR_ heading, or the columns of later curves shift.
            if (curve->yError.empty()) continue;
            text +=
                size_t(k) < curve->yError.size() && curve->yError[k] > 0 ? Format("%-10g\t", curve->yError[k]) : "-\t";
        }
    return text;
}

// Even steps on the axis, half as wide as the narrowest one of any curve. Where these would be too many, the points of
// all curves stand between wider ones.
static std::vector<double> FindCommonAbscissae(const std::vector<const Curve*>& curves, const PlotAxis& axis)
{
    constexpr double MostSteps = 20000;
    // Starts from the spacing the first curve would have if its points were spread evenly over the
    // axis.
    double narrowest = 1.0 / std::max(curves.front()->GetCount() - 1, 1);
    std::vector<double> points;
    for (const Curve* curve : curves)
        for (int i = 0; i < curve->GetCount(); ++i) {
            // Distances are fractions of the axis, so that steps on a logarithmic axis are
            // compared as they appear there.
            const double place = axis.ToFraction(curve->x[i]);
            if (!(place > 0 && place < 1) || !curve->HasPoint(i)) continue;
            points.push_back(curve->x[i]);
            // A neighbour counts even when it is out of view. One at the same x does not, as its
            // distance of 0 would demand endless steps.
            for (const int k : {i - 1, i + 1})
                if (k >= 0 && k < curve->GetCount() && curve->x[k] != curve->x[i])
                    narrowest = std::min(narrowest, std::abs(axis.ToFraction(curve->x[k]) - place));
        }
    // A narrowest distance of 0.01 gives 200 steps. Below 0.0001 there would be more than 20000,
    // so 400 steps are used and the points themselves added.
    const bool tooNarrow = 2 / narrowest > MostSteps;
    const int steps = tooNarrow ? 400 : std::max<int>(std::lround(2 / narrowest), 1);
    std::vector<double> grid = (axis.IsLog() ? LogGrid : LinearGrid)(axis.GetLow(), axis.GetHigh(), steps);
    if (tooNarrow) {
        grid.insert(grid.end(), points.begin(), points.end());
        // std::unique drops only adjacent duplicates, so the sort must come first.
        std::ranges::sort(grid);
        grid.erase(std::unique(grid.begin(), grid.end()), grid.end());
    }
    return grid;
}

// All curves at the same abscissae, across the view, as they are drawn there.
static std::string WriteInterpolated(const std::vector<const Curve*>& curves, CurveMethod method, const PlotAxes& axes)
{
    std::string text = axes.x.title;
    std::vector<std::vector<CurveStretch>> stretches;
    for (const Curve* curve : curves) {
        text += '\t' + curve->legend;
        stretches.push_back(CurveStretch::Split(*curve, method, axes.y.GetScale()));
    }
    text += '\n';
    // FindCommonAbscissae reads the first curve, so an empty list has to end with the heading.
    if (curves.empty()) return text;

    const std::vector<double> grid = FindCommonAbscissae(curves, axes.x);
    for (size_t i = 0; i < grid.size(); ++i, text += '\n') {
        // The first abscissa has only a right neighbour and uses it for both distances; for the
        // last, after is 0 and the left one decides.
        const double before = grid[i] - grid[i > 0 ? i - 1 : 1], after = grid[i] - grid[std::min(i + 1, grid.size() - 1)];
        const double step = after == 0 ? std::abs(before) : std::min(std::abs(before), std::abs(after));
        // Rounding can leave a tiny remainder where a linear grid crosses zero: with a step of
        // 0.1, 1e-17 is written as 0. On a logarithmic axis small numbers are genuine.
        const double x = !axes.x.IsLog() && std::abs(grid[i]) < 1e-9 * step ? 0 : grid[i];
        text += WriteAbscissa(x, step);
        for (const std::vector<CurveStretch>& curve : stretches) {
            double value = NoValue;
            // The first stretch with a value at x supplies it; between stretches the column gets a
            // dash.
            for (size_t k = 0; k < curve.size() && !HasValue(value); ++k) value = curve[k].GetValue(x);
            text += HasValue(value) ? Format("\t%-10g", value) : "\t-";
        }
    }
    return text;
}

static std::string WriteContent(const CurveSet& set, const TMyPlot& pane, const Plot&)
{
    std::vector<const Curve*> curves;
    bool functions = true;
    for (const Curve& curve : set.curves) {
        if (!curve.visible || curve.x.empty()) continue;
        curves.push_back(&curve);
        // One visible curve with a stretch that is no function of x is enough to have the whole
        // set written as points.
        functions &= std::ranges::all_of(CurveStretch::Split(curve, CurveMethod::Line), &CurveStretch::IsFunction);
    }
    // Straight lines are fully described by their points, so interpolating them would add nothing.
    if (set.style.method == CurveMethod::Line || set.spectrum || !functions)
        return WritePoints(curves, pane.axes.x.title);
    return WriteInterpolated(curves, set.style.method, pane.axes);
}

static std::string WriteComments(const Plot& plot)
{
    std::string text = "! " + plot.title + '\n';
    for (const std::string& line : plot.lines)
        if (!line.empty()) text += "! " + line + '\n';
    return text;
}

// Takes the content types without an overload of their own: for CurveSet and PeakMap the plain
// functions match equally well and are preferred to a template.
template <class Bins> static std::string WriteContent(const Bins& bins, const TMyPlot& pane, const Plot& plot)
{
    std::string text = WriteComments(plot);
    text += "! \t" + pane.axes.x.title + '\t' + pane.axes.y.title + "\tValue [" + GetValueUnit(pane) + "]\n";
    bins.ForEachBin([&](double x, double y, double value) { AppendFormat(text, "%.5g\t%.5g\t%.7g\n", x, y, value); });
    return text;
}

// "132Sn$AL$", raised on the screen, is "132Sn AL".
static std::string WriteIon(std::string label)
{
    // Without a "$" find returns npos, which fails the second test. A label that begins with "$"
    // gets no blank, as nothing stands before the raised text.
    if (const size_t tag = label.find('$'); tag > 0 && tag < label.size()) label[tag] = ' ';
    return StripDollarSigns(label);
}

static std::string WriteContent(const PeakMap& map, const TMyPlot& pane, const Plot& plot)
{
    std::string text = WriteComments(plot) + "N\t ion\t";
    // An axis without a title still gets two tabs, so the headings stay above their columns.
    for (const PlotAxis* axis : {&pane.axes.x, &pane.axes.y})
        text += axis->title + (axis->title.empty() ? "\t\t" : "\tSigma\t");
    text += "Value (pps)\n";
    // Counts the peaks left out too, so a number is the place in the map: with the second
    // disabled, the rows are 1 and 3.
    for (int number = 0; const MapPeak& peak : map.peaks)
        if (++number; peak.enabled && peak.HasPlace())
            AppendFormat(text, "%d\t%s\t%12.5g\t%12.5g\t%12.5g\t%12.5g\t%11.4g\n", number, WriteIon(peak.label).c_str(), peak.x,
                         peak.sigmaX, peak.y, peak.sigmaY, peak.value);
    return text;
}

std::string WriteTable(const Plot& plot, int index)
{
    const TMyPlot& pane = plot.panes[index];
    // The signs are removed from the finished text, so WriteIon must have replaced its "$" by a
    // blank before.
    return StripDollarSigns(
        std::visit([&](const auto& content) { return WriteContent(content, pane, plot); }, pane.content));
}

std::string WritePeakList(const PeakMap& map)
{
    // Widths below a unit of the axis get more decimals, and their positions with them.
    const auto moreDecimals = [&](double MapPeak::*sigma) {
        double least = 1;
        for (const MapPeak& peak : map.peaks)
            if (peak.*sigma > 0) least = std::min(least, peak.*sigma);
        // A least width of 0.03 has -log10 = 1.52, rounded up to 2 more decimals: positions then
        // get 3 and widths 4. From 0.5 on there are none, and 12 is the limit.
        return least < 0.5 ? std::min<int>(std::ceil(-std::log10(least)), 12) : 0;
    };
    const int x = moreDecimals(&MapPeak::sigmaX), y = moreDecimals(&MapPeak::sigmaY);
    std::string text = " N ,   Area   ,   Amp   ,  xmean ,  ymean ,  Sigx  ,  Sigy  , nb,   Name,  Good";
    // Two passes put the enabled peaks first and keep the order of the map within each group.
    for (bool enabled : {true, false})
        for (const MapPeak& peak : map.peaks)
            if (peak.enabled == enabled)
                AppendFormat(text, "\n%s,%10.1f,%9.1f,%8.*f,%8.*f,%8.*f,%8.*f,%3d, %s,  %d", peak.name.c_str(),
                             peak.value, peak.amplitude, 1 + x, peak.x, 1 + y, peak.y, 2 + x, peak.sigmaX, 2 + y,
                             peak.sigmaY, peak.count, peak.label.c_str(), enabled);
    return text;
}
