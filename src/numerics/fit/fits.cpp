/*
 * Fits polynomials and straight lines to points by least squares and reports how far the fit
 * misses them. The two free functions return a FitResult, whose deviations are computed last from
 * the fitted values in the units of y. Extrapolation instead keeps its points and weights: Compute
 * must succeed before Evaluate gives a value and its error, both drawn from the sums that Compute
 * stored.
 */
#include "numerics/fit/fits.h"

#include "platform/novalue.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {

// Deviations of the fitted values from the points.
void SetDeviations(FitResult& fit, std::span<const double> y)
{
    double relative = 0, absolute = 0;
    for (size_t i = 0; i < y.size(); ++i) {
        const double d = y[i] - fit.fitted[i];
        absolute += d * d;
        // A point with y = 0 has no relative deviation but still counts in n. For y = 2, 0 and
        // fitted 1, 1 the results are 35.4 percent and 1.
        if (y[i] != 0) relative += d / y[i] * (d / y[i]);
    }
    const double n = std::max<double>(1, static_cast<double>(y.size()));
    fit.relativeRms = 100 * std::sqrt(relative / n);
    fit.absoluteRms = std::sqrt(absolute / n);
}

bool AnyNotPositive(std::span<const double> values)
{
    // Written as a negation so that a NaN is found as well.
    return std::any_of(values.begin(), values.end(), [](double v) { return !(v > 0); });
}

double Product(const Array<double>& a, const Array<double>& b)
{
    return std::inner_product(a.begin(), a.end(), b.begin(), 0.0);
}

// Coefficients of the columns whose sum comes nearest to the right side. Orthogonal columns keep twice the digits of the
// normal equations; a column that the others already make up gets 0.
Array<double> LeastSquares(Array<Array<double>> columns, Array<double> right)
{
    const size_t count = columns.size();
    Array<double> coef(count, 0), size(count);
    Array<Array<double>> triangle(count, Array<double>(count, 0));
    // The original lengths are taken first, since the columns shrink as the parts along earlier
    // ones are removed.
    for (size_t k = 0; k < count; ++k) size[k] = std::sqrt(Product(columns[k], columns[k]));
    for (size_t k = 0; k < count; ++k) {
        const double length = std::sqrt(Product(columns[k], columns[k]));
        // Hardly anything is left of the column, so the others make it up. Its diagonal stays 0,
        // which the back substitution reads as coefficient 0.
        if (length <= 1e-13 * size[k]) continue;
        triangle[k][k] = length;
        for (double& value : columns[k]) value /= length;
        // Removes the part along column k and returns its size. The right side goes through the
        // same step, so its shares are the right side of the triangular system.
        const auto takeOut = [&](Array<double>& other) {
            const double share = Product(columns[k], other);
            for (size_t i = 0; i < other.size(); ++i) other[i] -= share * columns[k][i];
            return share;
        };
        for (size_t j = k + 1; j < count; ++j) triangle[k][j] = takeOut(columns[j]);
        coef[k] = takeOut(right);
    }
    // Solves from the last coefficient backwards. Columns (1, 1) and (0, 1) with the right side
    // (1, 3) give 2 for the second, then 1 for the first.
    for (size_t k = count; k-- > 0;) {
        for (size_t j = k + 1; j < count; ++j) coef[k] -= triangle[k][j] * coef[j];
        coef[k] = triangle[k][k] > 0 ? coef[k] / triangle[k][k] : 0;
    }
    return coef;
}

}  // namespace

FitResult PolynomialFit(std::span<const double> x, std::span<const double> y, int degree, FitAxes axes)
{
    const bool logX = axes == FitAxes::LogX || axes == FitAxes::LogBoth;
    const bool logY = axes == FitAxes::LogY || axes == FitAxes::LogBoth;
    FitResult fit;
    // A polynomial has degree + 1 coefficients and needs at least as many points.
    if (degree < 0 || degree >= static_cast<int>(x.size()) || x.size() != y.size()) {
        fit.status = -1;
        return fit;
    }
    if ((logX && AnyNotPositive(x)) || (logY && AnyNotPositive(y))) {
        fit.status = -2;
        return fit;
    }

    Array<Array<double>> powers(degree + 1, Array<double>(x.size(), 1));
    Array<double> right(x.size());
    for (size_t i = 0; i < x.size(); ++i) {
        const double X = logX ? std::log(x[i]) : x[i];
        right[i] = logY ? std::log(y[i]) : y[i];
        for (int k = 1; k <= degree; ++k) powers[k][i] = powers[k - 1][i] * X;
    }
    // LeastSquares works on copies, so the powers are still intact for the fitted values. With a
    // logarithmic axis the coefficients belong to the logarithms.
    fit.coef = LeastSquares(powers, right);
    fit.fitted.assign(x.size(), 0);
    for (size_t i = 0; i < x.size(); ++i) {
        for (int k = 0; k <= degree; ++k) fit.fitted[i] += fit.coef[k] * powers[k][i];
    }
    // The way back from the logarithm must come before SetDeviations, which compares with the
    // original y.
    if (logY) {
        for (double& value : fit.fitted) value = std::exp(value);
    }
    SetDeviations(fit, y);
    return fit;
}

// The slope is the mean of the slopes of the single points, weighted by the root of |x|. Intercept
// 1 with the points (1, 3) and (4, 5) gives slopes 2 and 1, weights 1 and 2, and the result 4/3.
FitResult FitSlopeFixedIntercept(std::span<const double> x, std::span<const double> y, double intercept)
{
    double sum = 0, weights = 0;
    for (size_t i = 0; i < x.size(); ++i) {
        // The division by x would blow up here; such points still get a fitted value below.
        if (std::abs(x[i]) < 1e-10) continue;
        const double weight = std::sqrt(std::abs(x[i]));
        sum += weight * (y[i] - intercept) / x[i];
        weights += weight;
    }
    FitResult fit;
    fit.coef = {intercept, weights > 0 ? sum / weights : 0};
    for (const double value : x) fit.fitted.push_back(intercept + fit.coef[1] * value);
    SetDeviations(fit, y);
    return fit;
}

Extrapolation::Extrapolation(std::span<const double> x, std::span<const double> y, std::span<const double> errors)
    : x(x.begin(), x.end()), y(y.begin(), y.end()), weights(x.size(), 1)
{
    const bool usable = errors.size() == x.size() &&
                        std::none_of(errors.begin(), errors.end(), [](double e) { return e == 0 || !HasValue(e); });
    // It is all or nothing: one zero or absent error, or a wrong count, leaves every weight at 1.
    if (usable) {
        std::transform(errors.begin(), errors.end(), weights.begin(), [](double e) { return 1 / (e * e); });
    }
}

int Extrapolation::Compute()
{
    // Cleared first, so that after a failure Evaluate does not use results of an earlier run.
    fitted = false;
    const double n = static_cast<double>(x.size());
    const double sumW = std::accumulate(weights.begin(), weights.end(), 0.0);
    double meanY = 0, meanX2 = 0;
    meanX = 0;
    for (size_t i = 0; i < x.size(); ++i) {
        meanX += weights[i] * x[i] / sumW;
        meanY += weights[i] * y[i] / sumW;
        meanX2 += weights[i] * x[i] * x[i] / sumW;
    }
    double covariance = 0, varianceY = 0;
    varianceX = 0;
    for (size_t i = 0; i < x.size(); ++i) {
        varianceX += weights[i] * (x[i] - meanX) * (x[i] - meanX) / sumW;
        covariance += weights[i] * (x[i] - meanX) * (y[i] - meanY) / sumW;
        varianceY += weights[i] * (y[i] - meanY) * (y[i] - meanY) / sumW;
    }
    // No spread in x or in y ends here, and so do an empty set and a NaN.
    if (!(varianceX >= 1e-40) || !(varianceY >= 1e-40)) return -1;

    // For equal errors this is the error itself: 0.5 for each point gives weights of 4 and a scale
    // of 0.5. Without errors it is 1.
    sigmaScale = std::sqrt(n / sumW);
    slope = covariance / varianceX;
    intercept = meanY - slope * meanX;
    slopeError = sigmaScale / std::sqrt(n * varianceX);
    interceptError = std::sqrt(meanX2) * slopeError;
    slopeInterceptCorrelation = -meanX / std::sqrt(meanX2);
    correlation = covariance / std::sqrt(varianceX * varianceY);
    chi2 = 0;
    for (size_t i = 0; i < x.size(); ++i) {
        const double d = y[i] - (slope * x[i] + intercept);
        chi2 += weights[i] * d * d;
    }
    // Two parameters are taken from the points; the lower limit of 1 avoids a division by zero for
    // two points.
    residualSigma = std::sqrt(chi2 / std::max(1.0, n - 2));
    fitted = true;
    return 1;
}

double Extrapolation::Evaluate(double at, double* error) const
{
    if (!fitted) return NoValue;
    if (error != nullptr) {
        // The error is smallest at the mean of x and grows with the distance from it. Four points
        // with scale 0.5 give 0.25 there.
        const double n = static_cast<double>(x.size());
        *error = sigmaScale * std::sqrt((at - meanX) * (at - meanX) / (n * varianceX) + 1 / n);
    }
    return slope * at + intercept;
}
