#pragma once

#include "numerics/logknots.h"

#include <algorithm>
#include <functional>
#include <vector>

class distribution;

// Small tables that answer a ray in nanoseconds what the models answer in microseconds.

// A function over many decades, linear between its points and constant beyond them.
class LogTable {
public:
    LogTable() = default;
    LogTable(double low, double high, const std::function<double(double)>& function);

    double Value(double x) const
    {
        const Piece& p = Find(x);
        return p.y + (x - p.x) * p.slope;
    }
    double Integral(double x) const    // from 0
    {
        const Piece& p = Find(x);
        return p.integral + (x - p.x) * (p.y + (x - p.x) * p.slope / 2);
    }

private:
    using Knots = LogKnots<2>;
    struct Piece {
        double x = 0, y = 0, slope = 0, integral = 0;
    };
    const Piece& Find(double x) const { return pieces[std::clamp<int64_t>(Knots::Below(x) - first, 0, last)]; }

    std::vector<Piece> pieces{Piece()};
    int64_t first = 0, last = 0;
};

// The same on an even grid.
class EvenTable {
public:
    EvenTable() = default;
    EvenTable(double low, double high, int intervals, const std::function<double(double)>& function);

    double Value(double x) const
    {
        const double place = std::clamp((x - low) * perStep, 0.0, end);
        const int i = int(place);
        return values[i] + (place - i) * (values[i + 1] - values[i]);
    }

private:
    std::vector<double> values{0, 0};
    double low = 0, perStep = 0, end = 0;
};

// A density that is linear between the points of a distribution: its integral, and the inverse of that to draw from it.
class SampledDensity {
public:
    SampledDensity() = default;
    explicit SampledDensity(const distribution& density);    // on an ascending axis; negative values count as 0

    double GetTotal() const { return sums.back(); }
    double Integral(double x) const;          // from the low edge
    double FindPlace(double integral) const;
    double Quantile(double share) const { return FindPlace(share * GetTotal()); }

private:
    std::vector<double> values{0, 0}, sums{0, 0};
    double low = 0, step = 1;
};
