#pragma once

#include <span>
#include <vector>

#include "numerics/distribution/arraymemory.h"

// Least-squares fits.

enum class FitAxes { Linear = 0, LogX = 1, LogBoth = 2, LogY = 3 };

struct FitResult {
    int status = 1;                  // -1: not enough points, -2: a value that is not positive on a logarithmic axis
    Array<double> coef;              // coef[k] belongs to x^k, or (ln x)^k
    Array<double> fitted;            // at the points; exp of the polynomial for logarithmic y
    double relativeRms = 0;          // percent
    double absoluteRms = 0;
};

FitResult PolynomialFit(std::span<const double> x, std::span<const double> y, int degree,
                        FitAxes axes = FitAxes::Linear);

// Slope of a line through a fixed intercept; far points count more.
FitResult FitSlopeFixedIntercept(std::span<const double> x, std::span<const double> y, double intercept);

// A straight line through points with errors, and its value and error elsewhere.
class Extrapolation {
public:
    // Without errors, or when one of them is 0 or NoValue, all points count the same.
    Extrapolation(std::span<const double> x, std::span<const double> y, std::span<const double> errors = {});

    int Compute();                                              // -1 when x or y are all the same
    double Evaluate(double x, double* error = nullptr) const;   // NoValue before a line was fitted

    double slope = 0, slopeError = 0;
    double intercept = 0, interceptError = 0;
    double chi2 = 0;
    double residualSigma = 0;
    double correlation = 0;                                     // of x and y
    double slopeInterceptCorrelation = 0;

private:
    std::vector<double> x, y, weights;
    bool fitted = false;
    double sigmaScale = 1, meanX = 0, varianceX = 0;
};
