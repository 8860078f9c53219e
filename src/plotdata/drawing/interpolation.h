#pragma once

#include "plotdata/contents/curveset.h"

#include <vector>

// A stretch of a curve between two gaps, with its weight, and the values between its points. These keep the sign
// of their neighbours, whichever it is.
class CurveStretch {
public:
    // Two-point and three-point interpolation can be geometric, where the points are positive. Other methods than
    // these and the spline are straight lines.
    static std::vector<CurveStretch> Split(const Curve& curve, CurveMethod method, Scale values = Scale::Linear);

    bool IsFunction() const { return ascending; }    // false: it turns back, and has no value between its points
    double GetValue(double at) const;                // NoValue outside

    std::vector<double> x, y;    // ascending, where it is a function

private:
    void Prepare();
    double Parabola(size_t first, double at, bool geometric) const;    // through three points from this one on

    CurveMethod method = {};
    bool log = false, ascending = true;
    std::vector<double> curvature;    // of the natural spline, per square of the whole width
};
