#include "plotdata/axes.h"

#include "platform/novalue.h"

#include <algorithm>

void ValueRange::Include(double value)
{
    if (!HasValue(value) || !std::isfinite(value)) return;
    if (IsEmpty()) low = high = value;
    low = std::min(low, value);
    high = std::max(high, value);
}

ValueRange AddHeadroom(ValueRange range, Headroom headroom)
{
    if (range.IsEmpty() || headroom == Headroom::None) return range;
    if (range.low > range.high) std::swap(range.low, range.high);
    const double share = 0.01 * (range.high - range.low);
    if (headroom == Headroom::Wide) {
        range.high = range.high > 0 ? 1.15 * range.high : range.high + share;
        range.low = std::min(range.low, 0.01 * range.high);
    } else
        range.high = range.high > 0 ? 1.05 * range.high : range.high + share;
    return range;
}

void PlotAxis::SetHome(ValueRange range, Scale scale)
{
    if (range.IsEmpty() || !std::isfinite(range.low) || !std::isfinite(range.high)) range = {0, 1};
    log = scale == Scale::Log;
    reversed = homeReversed = range.low > range.high && !log;
    home = {std::min(range.low, range.high), std::max(range.low, range.high)};
    View(home);
}

void PlotAxis::SetScale(Scale scale)
{
    log = scale == Scale::Log;
    View(limits);
}

void PlotAxis::View(ValueRange range)
{
    limits = range;
    // Spans of such limits are still numbers.
    first = std::clamp(range.low, -1e306, 1e306);
    last = std::clamp(range.high, -1e306, 1e306);
    if (last - first <= 1e-14 * std::abs(last) || last - first < 1e-305)
        last = first + std::max(1., 1e-3 * std::abs(first));
    if (!log) return;
    if (last <= 0) last = 1;
    if (first <= 0) first = 0.001 * last;
    first = std::log10(first);
    last = std::min(1.1 * std::log10(last) - 0.1 * first, 307.);
    if (last - first < 1e-13 * std::max(1., std::abs(first))) last = first + 1;
}

bool PlotAxis::Contains(double value) const
{
    const double fraction = ToFraction(value);
    return fraction >= -1e-12 && fraction <= 1 + 1e-12;
}

double PlotAxis::FromFraction(double fraction) const
{
    const double place = first + (last - first) * (reversed ? 1 - fraction : fraction);
    return log ? std::pow(10., place) : place;
}

void PlotAxes::Set(ValueRange xLimits, Scale xScale, ValueRange yLimits, Scale yScale)
{
    x.SetHome(xLimits, xScale);
    y.SetHome(yLimits, yScale);
    y.reversed = y.homeReversed = false;
}

bool PlotAxes::Zoom(double x1, double y1, double x2, double y2)
{
    const auto between = [](const PlotAxis& axis, double a, double b) {
        a = axis.FromFraction(std::clamp(a, 0., 1.));
        b = axis.FromFraction(std::clamp(b, 0., 1.));
        return ValueRange{std::min(a, b), std::max(a, b)};
    };
    // Narrower than this the digits of a number no longer tell the pixels apart.
    const auto isWide = [](ValueRange r) { return r.high - r.low > std::max(1e-11 * std::abs(r.high), 1e-304); };
    const ValueRange across = between(x, x1, x2), up = between(y, y1, y2);
    if (!isWide(across) || !isWide(up)) return false;
    x.View(across);
    y.View(up);
    return true;
}

void PlotAxes::ResetZoom()
{
    x.View(x.home);
    y.View(y.home);
    x.reversed = x.homeReversed;
    y.reversed = false;
}

void PlotAxes::Swap()
{
    std::swap(x, y);
    ResetZoom();
}
