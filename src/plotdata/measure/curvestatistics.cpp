/*
 * Reduces curves to summary numbers and lists them as a fixed-width text table. MeasureCurve
 * collects the valid points, hands a copy scaled to width 1 and height 1 to distribution2, and
 * scales the results back to the units of the curve. MakeStatisticsLines calls it for each curve
 * of a pane and leaves out those that yield nothing.
 */
#include "plotdata/measure/curvestatistics.h"

#include "numerics/distribution/distribution2.h"
#include "platform/text.h"

#include <algorithm>

std::optional<CurveStatistics> MeasureCurve(const Curve& curve)
{
    std::vector<cPoint> points;
    ValueRange xs, ys;
    double sum = 0;
    for (int i = 0; i < curve.GetCount(); ++i) {
        if (!curve.HasPoint(i)) continue;
        points.push_back({curve.x[i], curve.y[i]});
        xs.Include(curve.x[i]);
        ys.Include(curve.y[i]);
        sum += curve.y[i];
    }
    const double width = xs.high - xs.low, top = ys.high;
    // The negated comparisons also catch NaN. The highest y must be positive because the copy is
    // divided by it.
    if (!(curve.weight > 0) || points.size() < 2 || !(width > 0 && top > 0) || !std::isfinite(width)) return {};
    // The index of the maximum found in the copy is looked up in this vector, so its order must
    // not change afterwards.
    std::ranges::stable_sort(points, {}, &cPoint::x);

    // On a copy of width 1 and height 1, where no step is too small to count.
    distribution2 copy(0, 1, static_cast<int>(points.size()) - 1);
    for (int i = 0; const cPoint& point : points)
        copy.SetXY(i++, (point.x - xs.low) / width, std::max(point.y / top, -1e100));
    copy.UpdateLimits();
    CurveStatistics s{};
    // An integral of 0.5 in the copy, with width 100, top 20 and weight 2, gives 0.5 * 100 * 20 *
    // 2 = 2000.
    s.area = copy.GetIntegral() * width * top * curve.weight;
    if (s.area == 0) return {};
    s.sum = sum * curve.weight;
    s.maximum = top * curve.weight;
    s.xOfMaximum = points[copy.GetMaxIndex()].x;
    s.fwhm = width * copy.GetFWHM();
    s.leftSigma = width * copy.GetLeftSigmaFromHalfMax();
    s.rightSigma = width * copy.GetRightSigmaFromHalfMax();
    s.mean = xs.low + width * copy.GetMean();
    s.deviation = width * copy.GetSigma();
    return s;
}

std::vector<std::string> MakeStatisticsLines(const Plot& plot, int pane)
{
    std::vector<std::string> lines{plot.title};
    for (const std::string& line : plot.lines)
        if (!line.empty()) lines.push_back(line);
    const std::string rule(136, '-');
    lines.insert(lines.end(), {Format("Plot %d", pane + 1), rule,
                               "N |   distribution    |   x-mean    |    x-max    |   y-max   | deviation |   FWHM    |"
                               "     area   |SumOfCounts| LeftPsigma|RightPsigma|", rule});
    // Null for content other than curves, which leaves only the heading.
    const auto* set = std::get_if<CurveSet>(&plot.panes[pane].content);
    for (size_t i = 0; set && i < set->curves.size(); ++i)
        if (const std::optional<CurveStatistics> s = MeasureCurve(set->curves[i])) {
            // The number is the place in the set, so a skipped second curve leaves rows 01 and 03.
            const std::string name = Format("%02d|  ", int(i + 1)) + StripDollarSigns(set->curves[i].legend);
            lines.push_back(
                Format("%-22.22s| %+9.4e | %+9.4e | %9.3e | %9.3e | %9.3e | %10.4e | %9.3e | %9.3e | %9.3e |",
                       name.c_str(), s->mean, s->xOfMaximum, s->maximum, s->deviation, s->fwhm, s->area, s->sum,
                       s->leftSigma, s->rightSigma));
        }
    return lines;
}
