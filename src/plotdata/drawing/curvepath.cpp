/*
 * Turns curves and polygons from data values into lines in fractions of the frame. The trace
 * functions feed points in order to one Tracer, which joins each to the one before, cuts the line
 * at the frame and collects the pieces. Lift has to come between stretches that must not be
 * joined. ThinToColumns works afterwards, on a finished piece.
 */
#include "plotdata/drawing/curvepath.h"

#include "platform/novalue.h"
#include "plotdata/drawing/interpolation.h"

#include <algorithm>

namespace {

// Follows points in data values and keeps what lies inside the frame.
class Tracer {
public:
    explicit Tracer(const PlotAxes& axes) : axes(axes) {}
    void Lift() { down = joined = false; }
    void To(double x, double y)
    {
        // The clamp makes infinite fractions finite, so Cut can still interpolate towards them.
        // NaN passes through and is refused in Cut.
        const cPoint next{std::clamp(axes.x.ToFraction(x), -1e9, 1e9), std::clamp(axes.y.ToFraction(y), -1e9, 1e9)};
        if (down) Cut(here, next);
        here = next;
        down = true;
    }
    std::vector<PathPiece> pieces;

private:
    // Liang and Barsky: the part from t = in to t = out is inside.
    void Cut(cPoint a, cPoint b)
    {
        double in = 0, out = 1;
        const auto limit = [&](double from, double to) {
            constexpr double low = -1e-9, high = 1 + 1e-9;
            if ((from < low && to < low) || (from > high && to > high) || std::isnan(from + to)) return false;
            // From -0.5 to 1.5 the line enters at 0.5 / 2 = 0.25 and leaves at 1.5 / 2 = 0.75.
            // Lines with both ends beyond the same edge have returned above, so the divisor is not
            // zero here.
            if (from < low || from > high) in = std::max(in, (std::clamp(from, 0., 1.) - from) / (to - from));
            if (to < low || to > high) out = std::min(out, (std::clamp(to, 0., 1.) - from) / (to - from));
            return true;
        };
        if (!limit(a.x, b.x) || !limit(a.y, b.y) || in > out) {
            joined = false;
            return;
        }
        const auto at = [&](double t) { return t == 1 ? b : cPoint{a.x + t * (b.x - a.x), a.y + t * (b.y - a.y)}; };
        if (!joined) pieces.push_back({at(in)});
        pieces.back().push_back(at(out));
        // A line that leaves the frame ends its piece; the next one to come in starts a new piece.
        joined = out == 1;
    }

    const PlotAxes& axes;
    cPoint here{};
    bool down = false, joined = false;
};

void TracePoints(Tracer& tracer, const CurveStretch& stretch)
{
    for (size_t i = 0; i < stretch.x.size(); ++i) tracer.To(stretch.x[i], stretch.y[i]);
}

// In steps that are even on the screen, and through the points themselves, so that no narrow peak is missed.
void TraceSmoothly(Tracer& tracer, const CurveStretch& stretch, const PlotAxis& axis)
{
    const double low = std::max(axis.GetLow(), stretch.x.front()), high = std::min(axis.GetHigh(), stretch.x.back());
    if (!(low < high)) return;
    auto point = std::ranges::lower_bound(stretch.x, low);
    const auto shown = std::ranges::upper_bound(stretch.x, high) - point;
    if (shown > 4000) return TracePoints(tracer, stretch);

    const double from = axis.ToFraction(low), to = axis.ToFraction(high);
    // At least two steps for each point in view; a stretch across the whole frame gets 408 or
    // more.
    const int steps = std::max<int>(2 * shown, 8 + 400 * std::min(std::abs(to - from), 1.));
    for (int i = 0; i <= steps; ++i) {
        const double x = i == steps ? high : std::clamp(axis.FromFraction(from + (to - from) * i / steps), low, high);
        for (; point != stretch.x.end() && *point <= x; ++point)
            tracer.To(*point, stretch.y[point - stretch.x.begin()]);
        if (point == stretch.x.begin() || point[-1] != x) tracer.To(x, stretch.GetValue(x));
    }
}

// A step for each point, half-way to its neighbours. A gap breaks the line.
void TraceSteps(Tracer& tracer, const Curve& curve, bool horizontal)
{
    const auto along = [&](int i) { return horizontal ? curve.x[i] : curve.y[i] * curve.weight; };
    // Only the coordinate along the step is tested, so a neighbour that HasPoint refuses can still
    // set the width.
    const auto known = [&](int i) {
        if (i < 0 || i >= curve.GetCount()) return false;
        return HasValue(FiniteOrNoValue(horizontal ? curve.x[i] : curve.y[i]));
    };
    for (int i = 0; i < curve.GetCount(); ++i) {
        if (!curve.HasPoint(i)) {
            tracer.Lift();
            continue;
        }
        double before = known(i - 1) ? (along(i) - along(i - 1)) / 2 : 0;
        // For x = 1, 2, 4 the steps run from 0.5 to 1.5, 1.5 to 3 and 3 to 5. An end point uses
        // the half-distance to its one neighbour on both sides, and a lone point has width 0.
        double after = known(i + 1) ? (along(i + 1) - along(i)) / 2 : before;
        if (!known(i - 1)) before = after;
        for (double edge : {along(i) - before, along(i) + after})
            horizontal ? tracer.To(edge, curve.y[i] * curve.weight) : tracer.To(curve.x[i], edge);
    }
}

}    // namespace

std::vector<PathPiece> TraceCurve(const Curve& curve, CurveMethod method, const PlotAxes& axes)
{
    Tracer tracer(axes);
    if (method == CurveMethod::HorizontalSteps || method == CurveMethod::VerticalSteps)
        TraceSteps(tracer, curve, method == CurveMethod::HorizontalSteps);
    else if (method != CurveMethod::NoLine)
        for (const CurveStretch& stretch : CurveStretch::Split(curve, method, axes.y.GetScale())) {
            tracer.Lift();
            if (method == CurveMethod::Line || !stretch.IsFunction() || stretch.x.front() == stretch.x.back())
                TracePoints(tracer, stretch);
            else
                TraceSmoothly(tracer, stretch, axes.x);
        }
    return std::move(tracer.pieces);
}

// The last corner is not joined to the first; a closed outline needs the first corner again at the
// end.
std::vector<PathPiece> TracePolygon(const std::vector<cPoint>& corners, const PlotAxes& axes)
{
    Tracer tracer(axes);
    for (const cPoint& corner : corners) tracer.To(corner.x, corner.y);
    return std::move(tracer.pieces);
}

void ThinToColumns(PathPiece& piece, int columns)
{
    const auto column = [&](size_t i) { return static_cast<int>(piece[i].x * columns); };
    PathPiece thin;
    for (size_t first = 0, last; first < piece.size(); first = last + 1) {
        size_t lowest = first, highest = first;
        // Only neighbours in the list are grouped, so a line that comes back to a column gets
        // another group there.
        for (last = first; last + 1 < piece.size() && column(last + 1) == column(first);) {
            ++last;
            if (piece[last].y < piece[lowest].y) lowest = last;
            if (piece[last].y > piece[highest].y) highest = last;
        }
        // Taken in the order of the list, so the thinned line runs the same way. Heights 3, 1, 2,
        // 5, 4 in one column lose only the 2; a point with two roles is added once.
        for (size_t i : {first, std::min(lowest, highest), std::max(lowest, highest), last})
            if (thin.empty() || thin.back() != piece[i]) thin.push_back(piece[i]);
    }
    piece = std::move(thin);
}
