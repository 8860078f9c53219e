#pragma once

#include "plotdata/plot.h"

// Measurements of a curve, without its gaps. Maximum, area and sum carry its weight.
struct CurveStatistics {
    double mean, xOfMaximum, maximum, deviation, fwhm, area, sum;
    double leftSigma, rightSigma;    // from the half widths at half maximum
};
std::optional<CurveStatistics> MeasureCurve(const Curve& curve);    // nothing for one without an area

// The list for all curves of a pane.
std::vector<std::string> MakeStatisticsLines(const Plot& plot, int pane);
