#include "transport/degrader/customshape.h"

#include "nucdata/matter/chargestates.h"
#include "numerics/fit/fits.h"
#include "numerics/numericutilities.h"
#include "platform/text.h"
#include "platform/user.h"
#include "transport/degrader/curvedfoil.h"
#include "transport/degrader/wedgeangles.h"

#include <algorithm>
#include <array>
#include <cassert>
#include <cmath>

namespace {

using Point = ShapeResults::Point;

// Each of the six statistics from the same one of other beams.
template <class Rule, class... Beam>
BeamAtBlock Combine(Rule rule, const Beam&... beams)
{
    using Spread = BeamAtBlock::Spread;
    BeamAtBlock result;
    for (auto quantity : {&BeamAtBlock::position_mm, &BeamAtBlock::energy_MeVu})
        for (auto value : {&Spread::mean, &Spread::peak, &Spread::sigma}) {
            const bool known = (HasValue(beams.*quantity.*value) && ...);
            result.*quantity.*value = known ? rule(beams.*quantity.*value...) : NoValue;
        }
    return result;
}

// The wedge as an even layer behind a narrow slit that moves across the beam.
class MovingSlit {
public:
    MovingSlit(const BLOCK_Wedge_Dlg& data, const distribution& grid)
        : probe(data.wedge, *data.targetBlock), wedge(data.wedge), slit(wedge.planes[wedge.plane].slits)
    {
        const int n = grid.GetLastIndex();
        width_mm = grid.GetBinWidth() / (n < 32 ? 8 : n < 64 ? 4 : 2);
        slit.Enable();
        slit.SetSymmetric(false);
        slit.SetLeftBound(grid.GetLowEdge() - width_mm, CrossingRule::MoveRight);
        slit.SetRightBound(grid.GetHighEdge() + width_mm, CrossingRule::MoveLeft);
        wedge.SetProfileMode(WedgeProfile::Homogeneous);
        const double central_mm = layer.GetThicknessInUnit(ThicknessUnit::MmPath);
        if (!Transmit(0, central_mm)) return;

        // Behind a monochromatic degrader the outer ions miss the later slits; they count all the same. Slits at
        // the wedge itself would shift the last points, from which the shape goes on.
        probe.OpenLaterSlits();
        for (BLOCK* block = Blocks().First(); block; block = block->GetNextEnabled())
            if (block != &wedge && block->GetExitPosition() == wedge.GetExitPosition())
                block->planes[wedge.plane].slits.Disable();
        centre = Transmit(0, central_mm);
    }

    std::optional<BeamAtBlock> Transmit(double x_mm, double thickness_mm)
    {
        slit.SetSlits(x_mm - width_mm / 2, x_mm + width_mm / 2, false);
        wedge.SetThicknessParams(thickness_mm, ThicknessUnit::MmPath);
        return probe.Transmit();
    }

    double width_mm;
    std::optional<BeamAtBlock> centre;

private:
    DegraderProbe probe;
    BLOCK_Wedge& wedge;
    SlitLimits& slit;
    const Compound layer = wedge.material;
};

// Three thicknesses around the one that the point has; the parabola through them tells the right one.
ShapeResults::Failure SearchThickness(MovingSlit& slit, ProfileAim aim, double step_mm, Point& point)
{
    const auto aimedAt = aim == ProfileAim::Achromatic ? &BeamAtBlock::position_mm : &BeamAtBlock::energy_MeVu;
    double t[3], miss[3];
    BeamAtBlock beams[3];
    for (int k = 0; k < 3; ++k) {
        t[k] = point.thickness_mm + (k - 1) * step_mm;
        const std::optional<BeamAtBlock> beam = slit.Transmit(point.x_mm, t[k]);
        if (!beam) return ShapeResults::TooFewPoints;
        beams[k] = *beam;
        miss[k] = (*slit.centre.*aimedAt).mean - (beams[k].*aimedAt).mean;
    }
    // Without dispersion on the way to the block no thickness moves the ions there; nor does that of a disabled wedge.
    if (!(std::abs(miss[2] - miss[0]) > 1e-3 * std::abs(miss[1]) + 1e-12)) return ShapeResults::NoEffect;
    const double found = InterpolateQuadratic(miss[0], t[0], miss[1], t[1], miss[2], t[2], 0);
    const auto atFound = [&](double a, double b, double c) {
        return InterpolateQuadratic(t[0], a, t[1], b, t[2], c, found);
    };
    point.thickness_mm = found;
    point.beam = Combine(atFound, beams[0], beams[1], beams[2]);
    return ShapeResults::None;
}

// From the centre outwards, first to the left: calculate(point, inner one or null) tells whether the point has a
// result. Returns the indices of those that have, ascending.
template <class Calculate>
std::vector<int> Sweep(std::vector<Point>& points, const distribution& grid, const BLOCK_Wedge_Dlg& data,
                       RunMonitor& monitor, Calculate calculate)
{
    const int n = grid.GetLastIndex(), centre = grid.IndexOf(0);
    std::vector<int> done;
    for (int visited = 0; int step : {-1, 1}) {
        const Point* inner = nullptr;
        for (int i = step < 0 ? centre : centre + 1; i >= 0 && i <= n; i += step) {
            monitor.Report(100.0 * visited++ / n, "");
            Point& point = points[i];
            if (point.x_mm < data.leftSlit_mm || point.x_mm > data.rightSlit_mm || !calculate(point, inner)) continue;
            done.push_back(i);
            inner = &point;
        }
    }
    std::ranges::sort(done);
    return done;
}

// The other points lie on the line through the nearest two that were calculated.
void ExtrapolatePoints(std::vector<Point>& points, const std::vector<int>& done, bool withThickness)
{
    if (done.size() < 2) return;
    for (int i = 0; i < int(points.size()); ++i) {
        const auto next = std::ranges::lower_bound(done, i);
        if (next != done.end() && *next == i) continue;
        const auto second = std::clamp(next, done.begin() + 1, done.end() - 1);
        const Point &a = points[second[-1]], &b = points[*second];
        const auto line = [&](double atA, double atB) {
            return InterpolateLinear(a.x_mm, atA, b.x_mm, atB, points[i].x_mm);
        };
        if (withThickness) points[i].thickness_mm = line(a.thickness_mm, b.thickness_mm);
        points[i].beam = Combine(line, a.beam, b.beam);
    }
}

std::vector<Point> PointsOf(const distribution& thickness_um)
{
    std::vector<Point> points(thickness_um.GetLastIndex() + 1);
    for (int i = 0; Point& point : points) {
        point.x_mm = thickness_um.GetBinX(i);
        point.thickness_mm = 0.001 * thickness_um.GetValueAt(i++);
    }
    return points;
}

void FillLocalAngles(std::vector<Point>& points)
{
    const int n = int(points.size()) - 1;
    for (int i = 0; i <= n; ++i) {
        const Point &a = points[std::max(i - 1, 0)], &b = points[std::min(i + 1, n)];
        points[i].angle_mrad = 1000 * std::atan((b.thickness_mm - a.thickness_mm) / (b.x_mm - a.x_mm));
    }
}

void TakeThickness(CurvedProfileBase& shape, const std::vector<Point>& points)
{
    for (int i = 0; const Point& point : points) shape.thickness->SetValueAt(i++, 1000 * point.thickness_mm);
    shape.e0_um = shape.thickness->Value(0);
    BendFoil(shape, std::max(shape.thickness->GetMinValue(), 0.001));
}

}  // namespace

bool ShapeResults::HasNegativeThickness() const
{
    return std::ranges::any_of(points, [](const Point& point) { return point.thickness_mm < 0; });
}

double ShapeResults::AngleAtZero() const
{
    if (points.size() < 2) return NoValue;
    const auto b =
        std::find_if(points.begin() + 1, points.end() - 1, [](const Point& point) { return point.x_mm >= 0; });
    return InterpolateLinear(b[-1].x_mm, b[-1].angle_mrad, b->x_mm, b->angle_mrad, 0);
}

ShapeResults SearchCustomShape(CurvedProfileBase& shape, const BLOCK_Wedge_Dlg& data, ProfileAim aim,
                               RunMonitor& monitor)
{
    assert(shape.HasData() && data.targetBlock != nullptr && aim != ProfileAim::User);
    const Compound layer = data.wedge.material;
    const double formula_mrad = CalcDispersivePlaneOptics(data).For(aim);
    MovingSlit slit(data, *shape.thickness);
    if (!slit.centre) return {.failure = ShapeResults::NothingOnAxis};

    const double slope = std::tan(0.001 * (HasValue(formula_mrad) ? formula_mrad : 0.1));
    const double step_mm = std::max({std::abs(2 * slit.width_mm * slope),
                                     1e-4 * layer.GetThicknessInUnit(ThicknessUnit::GCm2Path), 1e-10});
    ShapeResults results{.points = PointsOf(*shape.thickness), .centre = *slit.centre};
    bool withoutEffect = false;
    const auto search = [&](Point& point, const Point* inner) {
        // A trial far from the right thickness would be cut on its way, and tell a wrong place.
        const Point from = inner ? *inner : Point{0, layer.GetThicknessInUnit(ThicknessUnit::MmPath)};
        point.thickness_mm = from.thickness_mm + slope * (point.x_mm - from.x_mm);
        const ShapeResults::Failure failure = SearchThickness(slit, aim, step_mm, point);
        withoutEffect |= failure == ShapeResults::NoEffect;
        return failure == ShapeResults::None;
    };
    const std::vector<int> done = Sweep(results.points, *shape.thickness, data, monitor, search);
    if (done.size() < 3) return {.failure = withoutEffect ? ShapeResults::NoEffect : ShapeResults::TooFewPoints};
    ExtrapolatePoints(results.points, done, true);
    FillLocalAngles(results.points);
    TakeThickness(shape, results.points);
    return results;
}

ShapeResults TraceCustomShape(const CurvedProfileBase& shape, const BLOCK_Wedge_Dlg& data, bool transport,
                              RunMonitor& monitor)
{
    assert(shape.HasData() && data.targetBlock != nullptr);
    MovingSlit slit(data, *shape.thickness);
    if (!slit.centre) return {.failure = ShapeResults::NothingOnAxis};

    ShapeResults results{.points = PointsOf(*shape.thickness), .centre = *slit.centre, .transported = transport};
    if (transport) {
        const auto trace = [&](Point& point, const Point*) {
            point.beam = slit.Transmit(point.x_mm, point.thickness_mm).value_or(BeamAtBlock());
            return true;
        };
        ExtrapolatePoints(results.points, Sweep(results.points, *shape.thickness, data, monitor, trace), false);
    } else {
        for (Point& point : results.points) point.beam = results.centre;
    }
    FillLocalAngles(results.points);
    return results;
}

bool FillPolynomialShape(CurvedProfileBase& shape, const WedgeAngles& polynomial)
{
    ShapeResults values{.points = PointsOf(*shape.thickness)};
    for (Point& point : values.points)
        point.thickness_mm = EvalPolynomial(polynomial.order, point.x_mm, polynomial.coef);
    TakeThickness(shape, values.points);
    return !values.HasNegativeThickness();
}

ShapeFit FitCustomShape(const CurvedProfileBase& shape, double left_mm, double right_mm, WedgeAngles& polynomial)
{
    if (!(right_mm > left_mm)) return {"Wrong polynom boundaries!\n Should be X_right > X_left"};
    const std::vector<Point> points = PointsOf(*shape.thickness);
    if (points.back().x_mm < left_mm || points.front().x_mm > right_mm)
        return {"Wrong polynom boundaries!\n Current shape is not overcrossed\nwith polynom boundaries"};
    int first = 0;
    std::vector<double> x, y;
    for (const Point& point : points) {
        if (point.x_mm < left_mm)
            ++first;
        else if (point.x_mm <= right_mm)
            x.push_back(point.x_mm), y.push_back(point.thickness_mm);
    }
    const int count = int(x.size()), order = polynomial.order;
    const FitResult fit = count > order + 2 ? PolynomialFit(x, y, order) : FitResult{.status = -1};
    if (fit.status < 0) return {"Wrong settings!\n There are not enough points to fit.\nCheck settings!"};

    std::vector<std::string> lines = {
        Format("Polynom order : %d", order),
        Format("Boundaries (mm):  Left=%.1f;   Right=%.1f", left_mm, right_mm),
        "Overcrossing with the distribution of the previous calculated custom shape",
        Format("I_start=%d;   I_stop=%d;   N_points=%d", first, first + count - 1, count),
        Format("rms=%.2e;   rmsAbs=%.2e", fit.relativeRms, fit.absoluteRms)};
    for (int k = 0; k <= order; ++k) {
        polynomial.coef[k] = fit.coef[k];
        lines.push_back(Format("coef%d = %13.6e  [mm^(%+d)]", k, fit.coef[k], 1 - k));
    }
    const std::string rule(62, '-');
    lines.insert(lines.end(), {rule, "|  N  |   X (mm)  |  Y-old(mm)  |   Y-new(mm) |    dY (mm)  |", rule});
    for (int i = 0; i < count; ++i)
        lines.push_back(Format("| %3d |%10.2f |%12.5e |%12.5e | %12.5e |", i + 1, x[i], y[i], fit.fitted[i],
                               y[i] - fit.fitted[i]));
    return {"", std::move(lines)};
}
