// Measurements of a distribution with free abscissae.

#include <algorithm>
#include <cmath>

#include "numerics/distribution/distribution2.h"
#include "numerics/distribution/samples.h"
#include "numerics/numericutilities.h"
#include "platform/novalue.h"

namespace {

// Simpson integral of a function over [a, b], from nine points.
template <class Function>
double IntegrateNinePoints(double a, double b, Function value)
{
    // The weights add up to 24, the divisor below, so a constant 1 over [0, 2] gives 2.
    constexpr double Weight[] = {1, 4, 2, 4, 2, 4, 2, 4, 1};
    double sum = 0;
    for (int k = 0; k < 9; k++) sum += Weight[k] * std::max(value(a + k * (b - a) / 8), 0.0);
    return sum * std::abs(b - a) / 24;
}

}    // namespace

// ---- maximum and moments

double distribution2::GetRefinedMaxPosition(int k) const
{
    // Centre of gravity of the peak and up to k points on each side, cut off at the ends. Values
    // 1, 4, 3 at 1, 2, 3 with k = 1 give 18 / 8 = 2.25.
    const int peak = GetMaxIndex();
    double sum = 0, moment = 0;
    for (int i = std::max(peak - k, 0); i <= std::min(peak + k, n); i++) {
        sum += values[i];
        moment += values[i] * abscissae[i];
    }
    return moment / (sum == 0 ? 1 : sum);
}

// Two passes over the intervals: the mean from their centroids, then the spread of the centroids
// about it. Negative values are set to 0 in the distribution itself, not in a copy. Without any
// area sigma stays as ResetStatistics left it.
double distribution2::ComputeMoments()
{
    ResetStatistics();
    std::replace_if(values.begin(), values.end() - 1, [](double v) { return v < 0; }, 0.0);
    double sum = 0, moment = 0, centre;
    for (int i = 0; i < n; i++) {
        const double w = IntervalIntegral(i, &centre);
        sum += w;
        moment += w * centre;
    }
    if (!(sum > 1e-200)) return sigma;
    mean = moment / sum;
    double squares = 0;
    for (int i = 0; i < n; i++) {
        const double w = IntervalIntegral(i, &centre);
        squares += w * Sqr(centre - mean);
    }
    if (squares > 1e-200) sigma = std::sqrt(squares / sum);
    return sigma;
}

// A point counts by its value alone, whatever its spacing, so a dense part of the grid weighs
// more. The mean and sigma are the fields that ComputeMoments fills as well, and GetMean and
// GetSigma do not ask which of the two set them.
double distribution2::ComputeAbsMoments()
{
    double sum = 0, moment = 0, squares = 0;
    for (int i = 0; i <= n; i++) {
        sum += std::abs(values[i]);
        moment += std::abs(values[i]) * abscissae[i];
    }
    if (!(sum > 1e-200)) return 0;
    mean = moment / sum;
    for (int i = 0; i <= n; i++) squares += std::abs(values[i]) * Sqr(abscissae[i] - mean);
    sigma = squares > 1e-200 ? std::sqrt(squares / sum) : 0;
    return sigma;
}

double distribution2::GetMean()
{
    if (!HasValue(mean)) ComputeMoments();
    return mean;
}

double distribution2::GetSigma()
{
    if (sigma == 0) ComputeMoments();
    return sigma;
}

// ---- widths

double distribution2::GetSigmaFromFWHM(double* points)
{
    ReverseIfDescending();
    const int peak = GetMaxIndex();
    const double half = values[peak] / 2;
    // Value and abscissa change places here: with 2 at 1, 6 at 2 and a half of 5 the crossing is
    // at 1.75.
    const auto crossing = [&](int j, int k) {
        return InterpolateLinear(values[j], abscissae[j], values[k], abscissae[k], half);
    };
    int j = peak - 1, k = peak + 1;
    while (j >= 0 && values[j] >= half) j--;
    while (k <= n && values[k] >= half) k++;
    const double left = j >= 0 ? crossing(j, j + 1) : xmin;
    const double right = k <= n ? crossing(k, k - 1) : xmax;
    if (points) {
        points[0] = left;
        points[1] = abscissae[peak];
        points[2] = right;
    }
    return std::abs(right - left) / FwhmPerSigma;
}

double distribution2::GetFWHM(double* points) { return GetSigmaFromFWHM(points) * FwhmPerSigma; }

// Twice the distance from the refined peak to the left crossing stands in for the full width, as
// if the peak were symmetric.
double distribution2::GetLeftSigmaFromHalfMax()
{
    double points[3];
    GetSigmaFromFWHM(points);
    return 2 * std::abs(GetRefinedMaxPosition(1) - points[0]) / FwhmPerSigma;
}

double distribution2::GetRightSigmaFromHalfMax()
{
    double points[3];
    GetSigmaFromFWHM(points);
    return 2 * std::abs(points[2] - GetRefinedMaxPosition(1)) / FwhmPerSigma;
}

// ---- integrals

double distribution2::IntervalIntegral(int i, double* centroid) const
{
    // The centroid stays 0 where the integral is 0, so callers have to weight it with the
    // integral.
    if (centroid) *centroid = 0;
    if (i >= n) return 0;
    const double a = abscissae[i], b = abscissae[i + 1];
    if (std::abs(a - b) < 1e-10 || GetDirection() == 0) return 0;
    if (values[i] < 0 || values[i + 1] < 0) {
        // the part of the straight line above 0
        if (values[i] <= 0 && values[i + 1] <= 0) return 0;
        // Only a triangle lies above 0, with its centroid a third of the way from its high side.
        // Values 2 at 0 and -1 at 3 cross at 2, so the area is 2 and the centroid 2/3.
        const double zero = InterpolateLinear(values[i], a, values[i + 1], b, 0);
        const double top = values[i] > 0 ? a : b;
        if (centroid) *centroid = top + (zero - top) / 3;
        return std::abs(zero - top) * std::max(values[i], values[i + 1]) / 2;
    }
    const double sum = values[i] + values[i + 1];
    if (centroid && sum > 0) *centroid = a + (b - a) * (values[i] * 7 / 24 + values[i + 1] * 17 / 24) / sum;
    return std::abs(b - a) * sum / 2;
}

// Parts below 0 count as 0 and do not cancel positive ones.
double distribution2::Integral() const
{
    double sum = 0;
    for (int i = 0; i < n; i++) sum += IntervalIntegral(i);
    return sum;
}

double distribution2::GetIntervalWidth(int i) const
{
    if (n < 1) return 0;
    const int first = std::min(i, n - 1);
    return std::abs(abscissae[first + 1] - abscissae[first]);
}

double distribution2::GetAverageValue() const
{
    const double width = std::abs(GetHighEdge() - GetLowEdge());
    return width < 1e-10 ? values[n / 2] : Integral() / width;
}

double distribution2::IntegralBetween(double x1, double x2, bool log) const
{
    const double low = GetLowEdge(), high = GetHighEdge();
    if (!(x1 < x2) || low > x2 || high < x1) return 0;
    // The cut is resampled in a copy, where a narrow range gets as many points as the whole had.
    distribution2 part(*this);
    part.CombineWeighted(std::max(x1, low), std::min(x2, high), SplineMethod, log, true, false);
    return part.Integral();
}

double distribution2::CellIntegral(int i, bool log) const
{
    // Cells meet halfway between points: abscissae 0, 2, 6 give the middle point the cell from 1
    // to 4. The end cells stop at the outermost points.
    const double a = i <= 0 ? abscissae[0] : (abscissae[i] + abscissae[i - 1]) / 2;
    const double b = i >= n ? abscissae[n] : (abscissae[i] + abscissae[i + 1]) / 2;
    return IntegrateNinePoints(a, b, [&](double x) { return Interpolate(x, FourPointMethod, log, true); });
}

double distribution2::IntegralUniform(bool log) const
{
    distribution fine(xmin, xmax, 2 * n);
    for (int i = 0; i <= 2 * n; i++) fine.SetValueAt(i, Interpolate(fine.GetBinX(i), FourPointMethod, log, true));
    return fine.Integral();
}

void distribution2::NormalizeIntegral(double total, bool exact, bool log)
{
    // A total that is not positive counts as 1, and a distribution without area is just multiplied
    // by the total.
    if (!(total > 0)) total = 1;
    const double integral = exact ? Integral() : IntegralUniform(log);
    MultiplyValues(total / (integral > 0 ? integral : 1));
}
