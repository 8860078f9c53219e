// The analytic shapes from which calculations start.

#include <algorithm>
#include <cmath>
#include <numbers>

#include "numerics/distribution/distribution.h"
#include "platform/novalue.h"

namespace {

// Fills a distribution from formulas: Gaussians with one or two widths, rectangles with sharp or
// softened edges, ramps and a polynomial bump. The direct fills keep the number of points, lay a
// new axis first and then compute each point from its position on it. Where the exact centre or
// height is known, it is stored in the cached statistics last, so that it doesn't depend on where
// the grid points fall. Blurred rectangles and differences of two rectangles come from convolving
// two such fills. The constant is the least width that a Gaussian may have.
constexpr double LeastSigma = 1e-6;

// Zero, negative and undefined widths all fail the comparison and get the floor, so Gauss never
// divides by zero.
double FloorSigma(double sigma) { return sigma > LeastSigma ? sigma : LeastSigma; }

// A Gaussian of height 1, with its one division done beforehand.
class Gauss {
public:
    // A sigma of 2 gives the factor -0.125, so at distance 2 the height is exp(-0.5), about 0.607.
    explicit Gauss(double sigma) : factor(-0.5 / (sigma * sigma)) {}
    double operator()(double distance) const { return std::exp(factor * distance * distance); }

private:
    double factor;
};

// A range of no width gets one.
struct Range {
    double lo, hi;
    // Limits 5 and 2 become 2 to 5, while 3 and 3 become 3 to 3.1, which keeps the step above
    // zero.
    Range(double a, double b) : lo(std::min(a, b)), hi(a == b ? b + 0.1 : std::max(a, b)) {}
};

}    // namespace

// Here lo and hi are distances from the centre, not positions: -3 and 3 around 10 give an axis
// from 7 to 13.
void distribution::FillGauss(double lo, double hi, double centre, double width)
{
    width = FloorSigma(width);
    // A limit at almost zero moves outward, lo always down and hi always up, so that the range
    // keeps some width even when both are 0.
    if (std::abs(lo) < 1e-6) lo = -3e-6;
    if (std::abs(hi) < 1e-6) hi = 3e-6;
    SetAxis(centre + std::min(lo, hi), centre + std::max(lo, hi));
    minCache = 1e50;
    const Gauss shape(width);
    for (int i = 0; i <= n; i++) {
        values[i] = shape(GetBinX(i) - centre);
        minCache = std::min(minCache, values[i]);
    }
    // The nominal values are stored, even if the range cuts the curve or no point falls on the
    // centre.
    mean = centre;
    sigma = width;
    maxCache = 1;
}

// Unlike in FillGauss, x1 and x2 are positions, and the statistics are reset instead of set to the
// nominal values.
void distribution::FillGaussRange(double x1, double x2, double centre, double width)
{
    FillAsymGauss(x1, x2, centre, width, width);
}

void distribution::FillGaussRangeFrom(const GaussRange& range, bool clamp)
{
    // Clamping only lifts the lower limit: -2 becomes 0, while the upper limit stays.
    FillGaussRange(clamp ? std::max(range.low, 0.0) : range.low, range.high, range.centre, range.sigma);
}

void distribution::FillAsymGauss(double x1, double x2, double centre, double leftSigma, double rightSigma)
{
    const Range range(x1, x2);
    const Gauss left(FloorSigma(leftSigma)), right(FloorSigma(rightSigma));
    SetAxis(range.lo, range.hi);
    for (int i = 0; i <= n; i++) {
        const double d = GetBinX(i) - centre;
        // Both sides have height 1 at the centre, so the curve has no jump where the widths
        // change.
        values[i] = d > 0 ? right(d) : left(d);
    }
    ResetStatistics();
}

void distribution::FillAsymGaussNormalized(double lo, double hi, double centre, double leftSigma, double rightSigma,
                                           bool normalize)
{
    leftSigma = FloorSigma(leftSigma);
    rightSigma = FloorSigma(rightSigma);
    const double area = 0.5 / std::sqrt(2 * std::numbers::pi);
    // Heights that go as 1 / sigma give both sides equal areas. Without normalizing both are 1.
    const double leftHeight = normalize ? area / leftSigma : 1, rightHeight = normalize ? area / rightSigma : 1;
    const Gauss left(leftSigma), right(rightSigma);
    SetAxis(centre + lo, centre + hi);
    for (int i = 0; i <= n; i++) {
        const double d = GetBinX(i) - centre;
        // Unequal heights make a jump at the centre, and a point exactly there takes the mean.
        // Sigmas 1 and 2 give heights of about 0.199 and 0.100, hence about 0.150.
        values[i] = d > 0   ? rightHeight * right(d)
                    : d < 0 ? leftHeight * left(d)
                            : (leftHeight + rightHeight) / 2;
    }
    ResetStatistics();
    if (!normalize) maxCache = 1;
}

void distribution::FillRectangleSharp(double width, double centre)
{
    // One extra interval on each side puts points 1 and n - 1 on the nominal edges. With n = 12
    // and width 10 the spacing is 1 and the axis runs 6 to either side of the centre.
    const double spacing = width / std::max(n - 2, 1);
    SetAxis(centre - width / 2 - spacing, centre + width / 2 + spacing);
    std::fill(values.begin(), values.end(), 1.0);
    // The outermost points are small but above zero, so they still count as populated.
    values[0] = values[n] = 1e-4;
    ResetStatistics();
    // Must follow ResetStatistics, as the exact centre would otherwise be lost again.
    mean = centre;
    maxCache = 1;
}

void distribution::FillRectangle(double width, double centre, bool smooth)
{
    if (!smooth) {
        FillRectangleSharp(width, centre);
        return;
    }
    // The nominal edge stands at half height, the points around it on a smooth step.
    constexpr double Edge[] = {0.0625959368, 0.001959877, 1.53527e-05, 1e-07};
    // Finer grids have room for more points on the soft edge. Up to n = 16 there are none, and the
    // plain box fills the whole axis.
    const int k = n <= 16 ? 0 : n <= 32 ? 1 : n <= 64 ? 2 : n <= 128 ? 3 : 4;
    // The nominal width spans n - 2 * k intervals. With n = 100 and width 94, k is 3 and half is
    // 50, so points 3 and 97 stand at 47 to either side of the centre.
    const double half = n / 2.0 * std::abs(width) / std::max(n - 2 * k, 1);
    SetAxis(centre - half, centre + half);
    std::fill(values.begin(), values.end(), 1.0);
    if (k > 0) values[k] = values[n - k] = 0.5;
    for (int j = 1; j <= k; j++) {
        // Points equally far outside and inside the edge add up to 1, so softening doesn't shift
        // the edge.
        values[k - j] = values[n - k + j] = Edge[j - 1];
        values[k + j] = values[n - k - j] = 1 - Edge[j - 1];
    }
    ResetStatistics();
    mean = centre;
    maxCache = 1;
}

void distribution::FillRectangleGauss(double width, double centre, double width_sigma)
{
    if (!(width > 0)) width = 0.1;
    // The fallback is a quarter of one interval of the width: 0.0025 for width 1 and n = 100.
    if (!(width_sigma > 0)) width_sigma = width / std::max(n, 1) * 0.25;
    distribution rectangle(0, 1, n), gauss(0, 1, n);
    rectangle.FillRectangle(width, centre);
    gauss.FillGauss(-5 * width_sigma, 5 * width_sigma, 0, width_sigma);
    distribution* const list[] = {&rectangle, &gauss};
    ConvolveList(2, list, SplineMethod, false, 0);
}

// Gives the distribution of b - a for two evenly spread quantities, by convolving b with a
// mirrored at zero. For a from 1 to 3 and b from 5 to 9 it is a trapezoid from 2 to 8, flat from 4
// to 6.
void distribution::FillTwoRectangles(double a1, double a2, double b1, double b2)
{
    distribution minusA(0, 1, n), b(0, 1, n);
    minusA.FillRectangle(a2 - a1, -(a1 + a2) / 2);
    b.FillRectangle(b2 - b1, (b1 + b2) / 2);
    distribution* const list[] = {&minusA, &b};
    ConvolveList(2, list, SplineMethod, false, 0);
    NormalizeToMax();
}

void distribution::FillRamp(double x1, double y1, double x2, double y2)
{
    // Equal ends would divide by zero in the slope.
    if (std::abs(x2 - x1) < 1e-20) x2 += 0.1;
    SetAxis(x1, x2);
    for (int i = 0; i <= n; i++) values[i] = y1 + (y2 - y1) / (x2 - x1) * (i * step);
    // No mean and a sigma of 0 mark the moments as not yet computed, so GetMean and GetSigma work
    // them out on demand. The extremes are known from the ends.
    mean = NoValue;
    sigma = 0;
    maxCache = std::max(y1, y2);
    minCache = std::min(y1, y2);
}

void distribution::FillUnitRamp(double a, double b, bool rising)
{
    FillRamp(std::min(a, b), rising ? 0 : 1, std::max(a, b), rising ? 1 : 0);
}

void distribution::FillPolynomialShape(double a, double b)
{
    const Range range(a, b);
    // The polynomial is defined on -1 to 1. The points are computed there, and the axis is moved
    // to the real range afterwards.
    SetLimits(-1, 1);
    for (int i = 0; i <= n / 2; i++) {
        const double t = GetBinX(i) * GetBinX(i);
        const double p = 1 + t * (-0.910883586 + t * (1.353527683 - t * 1.309262923));
        // The shape is even, so half the points serve both sides. It falls from 1 at the middle to
        // about 0.133 at the ends.
        values[i] = values[n - i] = std::max(p, 0.0);
    }
    SetLimits(range.lo, range.hi);
    ResetStatistics();
}

// The width is a sigma for the Gaussians, cut at one or three of them, and half the full width for
// the rectangle and the polynomial.
void distribution::FillShape(int shape, double centre, double width)
{
    switch (shape) {
        case CutGaussShape: FillGauss(-width, width, centre, width); break;
        case RectangleShape: FillRectangle(2 * width, centre); break;
        case PolynomialShape: FillPolynomialShape(centre - width, centre + width); break;
        default: FillGauss(-3 * width, 3 * width, centre, width); break;
    }
}
