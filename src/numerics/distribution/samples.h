#pragma once

#include <algorithm>
#include <cmath>
#include <memory>

#include "numerics/distribution/distribution.h"
#include "numerics/numericutilities.h"

// What the source files of distribution share; nobody else needs it.

constexpr double FwhmPerSigma = 2.3548;

// Memory for one calculation: on the stack for the usual numbers of points, else on the heap.
template <int Usual>
class StackArray {
public:
    explicit StackArray(int count) : data(usual)
    {
        if (count > Usual) {
            more = std::make_unique<double[]>(count);
            data = more.get();
        }
    }
    StackArray(const StackArray&) = delete;
    double* Get() { return data; }

private:
    alignas(32) double usual[Usual];
    std::unique_ptr<double[]> more;
    double* data;
};

using PointScratch = StackArray<1040>;

// The points of a sampled function on an even grid, wherever they are kept, and the value between them.
struct Samples {
    const double* values;
    double xmin, xmax, step;
    int n;
    const double* spline2nd = nullptr;    // for SplineMethod
    const double* logs = nullptr;         // SafeLog of all values, where many look-ups make it worth while

    static double SafeLog(double value) { return value > 1e-43 ? std::log(value) : -99; }
    double LogAt(int i) const { return logs ? logs[i] : SafeLog(values[i]); }

    // The sum of many steps may miss an end of the range by a rounding error.
    double Rounding(double x) const { return 1e-10 * std::abs(step) + 1e-15 * std::abs(x); }

    // Interval of an x inside the range, and the place in it from 0 to 1.
    int Locate(double x, double& t) const
    {
        const double place = (x - xmin) / step;
        const int i = IndexWithin(place, std::max(n - 1, 0));
        t = place - i;
        return i;
    }

    double Value(double x, int method, bool log) const
    {
        if (x == xmax) return values[n];
        if (x == xmin) return values[0];
        if (!(xmin < xmax ? x > xmin && x < xmax : x < xmin && x > xmax)) return ValueOutside(x);
        if (n < 1) return values[0];
        if (method == SplineMethod && !log && spline2nd) return Spline(x, 0);
        double t;
        const int i = Locate(x, t);
        if (std::abs(t) < 1e-10 * step) return values[i];
        if (log) return method == FourPointMethod ? FourPointLog(i, t) : LinearLog(i, t);
        return method == FourPointMethod ? FourPoint(i, t) : values[i] + t * (values[i + 1] - values[i]);
    }

    double ValueOutside(double x) const;
    double LinearLog(int i, double t) const;
    double FourPoint(int i, double t) const;
    double FourPointLog(int i, double t) const;

    double Spline(double x, int order) const
    {
        double t;
        const int i = Locate(x, t);
        const double h = std::abs(step), q = h * h / 6;
        const double S = spline2nd[i], dS = spline2nd[i + 1] - S;
        const double slope = (values[i + 1] - values[i]) / q - 3 * S - dS;
        switch (order) {
            case 0: return std::max(values[i] + q * t * (slope + t * (3 * S + t * dS)), 0.0);
            case 1: return (slope + t * (6 * S + 3 * t * dS)) * q / h;
            case 2: return S + t * dS;
            case 3: return dS / h;
            default: return 0;
        }
    }
};

// Second derivatives of the natural cubic spline through n + 1 evenly spaced values.
void ComputeEvenSpline(const double* values, int n, double step, double* spline2nd);
