#pragma once

#include "plotdata/plot.h"

#include <algorithm>

// What a reader takes from the curves of a plot, with straight lines between their points.

inline const std::vector<Curve>& CurvesOf(const Plot& plot, int pane = 0)
{
    return std::get<CurveSet>(plot.panes.at(pane).content).curves;
}

inline double ValueAt(const Curve& curve, double x)
{
    const size_t i = std::ranges::upper_bound(curve.x, x) - curve.x.begin();
    if (i == 0 || i == curve.x.size()) return x == curve.x.back() ? curve.y.back() * curve.weight : 0;
    return curve.weight * std::lerp(curve.y[i - 1], curve.y[i], (x - curve.x[i - 1]) / (curve.x[i] - curve.x[i - 1]));
}

// Of x to the power.
inline double Moment(const Curve& curve, int power, double from = -1e300, double to = 1e300)
{
    double sum = 0;
    for (int i = 1; i < curve.GetCount(); ++i) {
        const double a = std::max(curve.x[i - 1], from), b = std::min(curve.x[i], to);
        if (a < b) sum += (b - a) * ValueAt(curve, (a + b) / 2) * std::pow((a + b) / 2, power);
    }
    return sum;
}
inline double Area(const Curve& curve) { return Moment(curve, 0); }
inline double Mean(const Curve& curve) { return Moment(curve, 1) / Area(curve); }
