/*
 * Checks line and polynomial fits on points whose formula or least-squares result is known
 * beforehand. PolynomialFit and FitSlopeFixedIntercept return their result at once, while an
 * Extrapolation must be computed before Evaluate has a line to follow. Where the points fix no
 * solution, a negative status is expected or, with a fixed intercept, a slope of 0.
 */
#include "numerics/fit/fits.h"

#include "platform/novalue.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

TEST(PolynomialFit, FindsTheFormulaBehindThePoints)
{
    const std::vector<double> x = {1, 2, 3, 5, 8, 13};
    struct Case { FitAxes axes; double (*y)(double); };
    // Each formula is a line with intercept 2 and slope -0.5 on its own axes, so one pair of
    // coefficients serves all. The fitted values come back in units of y, not as logarithms.
    const Case cases[] = {
        {FitAxes::Linear, [](double x) { return 2 - 0.5 * x; }},
        {FitAxes::LogX, [](double x) { return 2 - 0.5 * std::log(x); }},
        {FitAxes::LogBoth, [](double x) { return std::exp(2) * std::pow(x, -0.5); }},
        {FitAxes::LogY, [](double x) { return std::exp(2 - 0.5 * x); }},
    };
    for (const Case& c : cases) {
        std::vector<double> y;
        for (const double value : x) y.push_back(c.y(value));
        const FitResult fit = PolynomialFit(x, y, 1, c.axes);
        ASSERT_EQ(fit.status, 1);
        EXPECT_NEAR(fit.coef[0], 2, 1e-12);
        EXPECT_NEAR(fit.coef[1], -0.5, 1e-12);
        EXPECT_NEAR(fit.fitted[3], y[3], 1e-12);
        EXPECT_LT(fit.relativeRms, 1e-9);
    }
    EXPECT_LT(PolynomialFit(x, std::vector<double>{3, 1, 4, 1, 5, 9}, 5).relativeRms, 1e-6) << "as many as points";
    // Degree 6 needs seven coefficients from six points. In the next check x = 0 has no logarithm.
    EXPECT_EQ(PolynomialFit(x, x, 6).status, -1);
    EXPECT_EQ(PolynomialFit(std::vector<double>{0, 1}, std::vector<double>{1, 1}, 1, FitAxes::LogBoth).status, -2);
}

TEST(Extrapolation, WeightedLine)
{
    const std::vector<double> x = {1, 2, 3}, y = {1, 2, 9};
    Extrapolation equal(x, y);
    EXPECT_EQ(equal.Evaluate(4), NoValue);
    ASSERT_EQ(equal.Compute(), 1);
    EXPECT_NEAR(equal.slope, 4, 1e-12);
    EXPECT_NEAR(equal.residualSigma, std::sqrt(6), 1e-12);    // residuals 1, -2, 1 and one degree of freedom

    // The first two points fix y = x, which gives 4 at x = 4; equal weights would give 12.
    Extrapolation weighted(x, y, std::vector<double>{0.001, 0.001, 1000});
    ASSERT_EQ(weighted.Compute(), 1);
    EXPECT_NEAR(weighted.Evaluate(4), 4, 1e-6) << "a point with a large error does not count";

    Extrapolation missingError(x, y, std::vector<double>{0.001, NoValue, 1000});
    missingError.Compute();
    EXPECT_NEAR(missingError.slope, 4, 1e-12);

    // Errors of 1 at x = -1, 0, 1: the mean is known to 1/sqrt(3), the slope to 1/sqrt(2)
    Extrapolation line(std::vector<double>{-1, 0, 1}, std::vector<double>{0, 1, 2}, std::vector<double>{1, 1, 1});
    ASSERT_EQ(line.Compute(), 1);
    double error = 0;
    line.Evaluate(2, &error);
    EXPECT_NEAR(error, std::sqrt(1.0 / 3 + 4.0 / 2), 1e-12);

    EXPECT_EQ(Extrapolation(std::vector<double>{2, 2}, std::vector<double>{1, 3}).Compute(), -1);
}

TEST(FitSlopeFixedIntercept, Slope)
{
    // Least squares through (0, 3) gives (1 * 2 + 4 * 8) / (1 + 16) = 2. A point at x = 0 adds
    // nothing to either sum.
    EXPECT_NEAR(FitSlopeFixedIntercept(std::vector<double>{0, 1, 4}, std::vector<double>{9, 5, 11}, 3).coef[1], 2, 1e-12);
    const FitResult onAxis = FitSlopeFixedIntercept(std::vector<double>{0, 0}, std::vector<double>{1, 2}, 1);
    EXPECT_EQ(onAxis.coef[1], 0);
    EXPECT_TRUE(std::isfinite(onAxis.absoluteRms));
}
