// Convolution of distributions and their Fourier transforms.

#include <algorithm>
#include <cassert>
#include <cmath>
#include <vector>

#include "numerics/distribution/distribution.h"
#include "numerics/distribution/fourier.h"
#include "numerics/distribution/samples.h"

namespace {

bool IsPowerOfTwo(int n) { return n >= 8 && (n & (n - 1)) == 0; }

// Empty points beside populated ones get a third of their neighbour, from both sides.
void FillTails(double* v, int count)
{
    PointScratch upwards(count);
    double tail = 0;
    for (int i = 0; i < count; i++) upwards.Get()[i] = tail = v[i] > 0 ? v[i] : tail / 3;
    tail = 0;
    for (int i = count - 1; i >= 0; i--) {
        if (v[i] > 0) {
            tail = v[i];
        } else {
            tail /= 3;
            v[i] += upwards.Get()[i] + tail;
        }
    }
}

// A component on the common grid of the result, with maximum 1. Each of its points is shared out among the six grid points
// around it by Lagrange's polynomials: area, mean, width and the next moments stay, however narrow or sharp the component
// is and wherever it lies between the points. A result would jump when values were read off at the grid points instead.
void LayOntoGrid(const Samples& component, double lo, double step, int n, double* v)
{
    PointScratch sums(n + 6);    // two points more at the low end, three at the high end
    double* const sum = sums.Get();
    std::fill_n(sum, n + 6, 0.0);
    const double first = (component.xmin - lo) / step, pace = component.step / step;
    for (int j = 0; j <= component.n; j++) {
        const double value = j == 0 || j == component.n ? component.values[j] / 2 : component.values[j];    // half a step
        if (!(value > 0)) continue;
        const double place = std::clamp(first + j * pace, 0.0, static_cast<double>(n));
        const int i = IndexWithin(place, n);
        const double t = place - i, a = t + 2, b = t + 1, d = t - 1, e = t - 2, f = t - 3;
        const double ab = a * b * value / 12, ef = e * f * value / 12, td = t * d;
        sum[i] -= b * td * ef / 10;
        sum[i + 1] += a * td * ef / 2;
        sum[i + 2] -= ab * d * e * f;
        sum[i + 3] += ab * t * e * f;
        sum[i + 4] -= ab * td * f / 2;
        sum[i + 5] += ab * td * e / 10;
    }
    const double peak = *std::max_element(sum + 2, sum + n + 3);
    for (int i = 0; i <= n; i++) v[i] = peak > 0 ? sum[i + 2] / peak : i == n / 2;    // an empty one changes nothing
}

// The same from the values at the grid points, with tails beyond the range.
void SampleWithTails(const Samples& component, double lo, double step, int n, int method, bool log, double* v)
{
    double peak = 0;
    for (int i = 0; i <= n; i++) {
        v[i] = std::max(component.Value(lo + i * step, method, log), 0.0);
        peak = std::max(peak, v[i]);
    }
    if (peak == 0) {    // it fell between two points and can only shift the others
        v[n / 2] = 1;
        return;
    }
    FillTails(v, n + 1);
    for (int i = 0; i <= n; i++) v[i] /= peak;
}

// Sum of two quantities, both around 0. With an odd number of intervals 0 lies between two points, and the grid of the
// second one is half a step further up.
void SumOnGrid(const double* a, const double* b, int n, double* result)
{
    Array<double> sum(2 * n + 2);
    for (int j = 0; j <= n; j++) {
        if (a[j] == 0) continue;
        for (int i = 0; i <= n; i++) sum[i + j] += a[j] * b[i];
    }
    for (int i = 0; i <= n; i++) result[i] = std::max(sum[i + n / 2], 0.0);
}

}    // namespace

void distribution::ConvolveList(int count, distribution* const list[], int method, bool log, int mode)
{
    Convolve(count, list, method, log, mode, false);
}

void distribution::ConvolvePair(distribution* const pair[2], int method, bool log, int mode)
{
    Convolve(2, pair, method, log, mode, true);
}

void distribution::Convolve(int count, distribution* const list[], int method, bool log, int mode, bool pairwise)
{
    // The result spans the sum of the ranges. Everything is computed around 0, where the points lie exactly.
    double widestStep = 0;
    for (int k = 0; k < count; k++) {
        if (!list[k]) continue;
        distribution& d = *list[k];
        d.Normalize();
        double first, last;
        if (!pairwise && d.GetNonZeroRange(first, last) == 0) d.AddGeometricTails();
        widestStep = std::max(widestStep, d.step);
    }
    const double leastStep = widestStep / std::max(pairwise ? n / 2 - 1 : n / 2, 1);
    const auto takesPart = [&](int k) { return list[k] && list[k]->step > leastStep; };
    double width = 0, centre = 0;
    int kept = 0;
    distribution* single = nullptr;
    for (int k = 0; k < count; k++) {
        if (!list[k]) continue;
        distribution& d = *list[k];
        width += d.xmax - d.xmin;
        if (takesPart(k)) {
            centre += (d.xmin + d.xmax) / 2;
            kept++;
            single = &d;
        } else {
            centre += d.GetMaxValue() > 0 ? d.GetMean() : (d.xmin + d.xmax) / 2;
        }
    }

    if (kept == 1) {
        Assign(*single);
        width = xmax - xmin;
    } else if (kept > 1) {
        StackArray<6 * 1040> scratch(GridConvolution::MemorySize(n));
        double* const memory = scratch.Get();
        const double lo = -width / 2, gridStep = width / n;
        const bool bySpline = method == SplineMethod && !log && (pairwise || mode == 2);
        const auto centred = [&](distribution& d) {
            const double half = (d.xmax - d.xmin) / 2;
            if (bySpline && !d.splineValid) d.BuildSpline();
            return Samples{d.values.data(), -half, half, d.step, d.n, bySpline ? d.spline2nd.data() : nullptr};
        };
        const auto layOntoGrid = [&](distribution& d, double start, double* v) {
            if (mode == 2) {
                SampleWithTails(centred(d), start, gridStep, n, method, log, v);
            } else {
                LayOntoGrid(centred(d), start, gridStep, n, v);
            }
        };
        if (pairwise) {
            AddShifted(centred(*list[0]), centred(*list[1]), lo, gridStep, method, log, memory);
        } else if (IsPowerOfTwo(n)) {
            GridConvolution convolution(n, memory);
            for (int k = 0; k < count; k++) {
                if (takesPart(k)) layOntoGrid(*list[k], lo, convolution.Next());
            }
            convolution.Finish(values.data());
        } else {
            double* const next = memory + n + 1;
            bool first = true;
            for (int k = 0; k < count; k++) {
                if (!takesPart(k)) continue;
                layOntoGrid(*list[k], first || n % 2 == 0 ? lo : lo + gridStep / 2, first ? memory : next);
                if (!first) SumOnGrid(memory, next, n, memory);
                first = false;
            }
        }
        if (pairwise || !IsPowerOfTwo(n)) std::copy_n(memory, n + 1, values.begin());
    }
    SetAxis(-width / 2, width / 2);
    ResetStatistics();
    if (kept > 1) NormalizeToMax(pairwise ? mode != 0 : true);
    if (!pairwise && kept > 1 && mode == 0) {
        KeepPopulatedPart(method, log);
    } else if (!pairwise) {
        GetSupportCopy(method, log);
    }
    SetAxis(xmin + centre, xmax + centre);
    ResetStatistics();
    GetMean();
}

// Leaves out both ends where less than 1e-12 of the maximum is left. The new ends lie where that level is crossed, not at
// a point, so that they move with the distribution and no later grid jumps.
void distribution::KeepPopulatedPart(int method, bool log)
{
    constexpr double Least = 1e-12, Noise = 1e-17;
    const auto edge = [&](int from, int way) {
        int i = from;
        while (i != n - from && !(values[i] >= Least)) i += way;
        if (i == from) return GetBinX(i);
        const double outside = std::log(std::max(values[i - way], Noise));
        return GetBinX(i) - way * step * (std::log(values[i]) - std::log(Least)) / (std::log(values[i]) - outside);
    };
    const double lo = edge(0, 1), hi = edge(n, -1);
    if (hi > lo) StretchOver(lo, hi, method, log);
    for (double& v : values) v = std::max(v, Least / 10);
    ResetStatistics();
}

// Every point of a carries a copy of b.
void distribution::AddShifted(const Samples& a, Samples b, double lo, double gridStep, int method, bool log,
                              double* sum) const
{
    PointScratch logs(b.n + 1);
    if (log) {
        for (int i = 0; i <= b.n; i++) logs.Get()[i] = Samples::SafeLog(b.values[i]);
        b.logs = logs.Get();
    }
    std::fill_n(sum, n + 1, 0.0);
    for (int j = 0; j <= a.n; j++) {
        if (!(a.values[j] > 0)) continue;
        const double start = lo - (a.xmin + j * a.step);    // of the grid, seen from the middle of this copy
        const int first = IndexWithin((b.xmin - start) / gridStep, n);
        const int last = IndexWithin((b.xmax - start) / gridStep + 1, n);
        for (int i = first; i <= last; i++) {
            sum[i] = std::max(sum[i] + a.values[j] * b.Value(start + i * gridStep, method, log), 0.0);
        }
    }
}

void distribution::AddGeometricTails()
{
    FillTails(values.data(), n + 1);
    ResetStatistics();
}

void distribution::ForwardSpectrum(Complex* spectrum) const
{
    assert(IsPowerOfTwo(n));
    Array<double> memory(4 * n);
    double* const m = memory.data();
    std::copy_n(values.begin(), n, m);
    const SplitComplex sum = FourierSum({m, m + n}, {m + 2 * n, m + 3 * n}, n);
    for (int k = 0; k < n; k++) spectrum[k] = Complex(sum.re[k], -sum.im[k]) / static_cast<double>(n);
}

void distribution::InverseSpectrum(Complex* spectrum, int factorCount)
{
    assert(IsPowerOfTwo(n));
    Array<double> memory(4 * n);
    double* const m = memory.data();
    for (int k = 0; k < n; k++) {
        m[k] = spectrum[k].real();
        m[n + k] = spectrum[k].imag();
    }
    InvertSpectrum({m, m + n}, {m + 2 * n, m + 3 * n}, n, factorCount, values.data());
    ResetStatistics();
}
