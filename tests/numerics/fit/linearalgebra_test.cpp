/*
 * Checks the numerical helpers against answers known by other means: a chosen solution multiplied
 * back into a linear system, published weights, the standard library, or arithmetic done by hand.
 * The tests need no common fixture, but the numerical error flag and the random generator outlive
 * a call, so a test that depends on one of them sets it first. Where no answer exists, the helpers
 * are expected to give NoValue or leave the output alone.
 */
#include "numerics/fit/linearalgebra.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>

#include "numerics/fit/meanstatistics.h"
#include "numerics/numericutilities.h"
#include "numerics/random.h"
#include "numerics/rayrandom.h"
#include "platform/novalue.h"

TEST(LinearAlgebra, SolvesBothConventions)
{
    // The zero in the upper left corner forces a row exchange, since elimination cannot divide by
    // it. The determinant is -2 * (4 * -2 - 3 * 2) + 1 * (4 * 5 + 1 * 2) = 28 + 22 = 50.
    const double matrix[3][3] = {{0, 2, 1}, {4, -1, 3}, {2, 5, -2}}, x[] = {1.5, -2, 3};
    for (const int first : {0, 1}) {
        double** a = NewDoubleMatrix(first, 3, first, 3);
        double* b = NewDoubleArray(first, 3);
        int* index = NewIntArray(first, 3);
        for (int i = 0; i < 3; i++) {
            b[i + first] = 0;
            for (int j = 0; j < 3; j++) {
                a[i + first][j + first] = matrix[i][j];
                b[i + first] += matrix[i][j] * x[j];
            }
        }
        double determinant;
        // One pair of routines counts from 0, the other from 1. Both overwrite a with its factors
        // and set determinant to +1 or -1 for the row exchanges; the product with the diagonal
        // below makes it the real determinant.
        first ? LuDecompose(a, 3, index, &determinant) : ludcmp(a, 3, index, &determinant);
        first ? LuBackSubstitute(a, 3, index, b) : LuBackSubstitute2(a, 3, index, b);
        for (int i = 0; i < 3; i++) {
            determinant *= a[i + first][i + first];
            EXPECT_NEAR(b[i + first], x[i], 1e-12);
        }
        EXPECT_NEAR(determinant, 50, 1e-12);
        DeleteDoubleMatrix(a, first, 3);
        DeleteDoubleArray(b);
        DeleteIntArray(index);
    }
}

TEST(LinearAlgebra, SingularMatrixIsReportedAndLivesOn)
{
    double** a = NewDoubleMatrix0(2, 2);
    a[0][0] = a[0][1] = 0;
    a[1][0] = a[1][1] = 3;
    int index[2];
    double parity;
    // Cleared first, so that a flag left by an earlier test cannot pass for the one expected here.
    NumericalError() = false;
    testing::internal::CaptureStderr();
    ludcmp(a, 2, index, &parity);
    EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr("Singular matrix in routine ludcmp\n"));
    EXPECT_TRUE(NumericalError());
    DeleteDoubleMatrix0(a, 2);
}

TEST(LinearAlgebra, SavitzkyGolayWeights)
{
    // Savitzky and Golay, Anal. Chem. 36 (1964) 1627: quadratic, five points
    double c[5];
    SavitzkyGolayCoefficients(c, 5, 2, 2, 0, 2);
    const double expected[] = {-3, 12, 17, 12, -3};
    for (int i = 0; i < 5; i++) EXPECT_NEAR(c[i], expected[i] / 35, 1e-14);
    SavitzkyGolayCoefficients(c, 5, 2, 2, 1, 2);
    for (int i = 0; i < 5; i++) EXPECT_NEAR(c[i], (i - 2) / 10.0, 1e-14) << "first derivative";
    // A third derivative cannot come from a quadratic, so the call must leave the array as it was;
    // 99 is the mark that shows it.
    c[0] = 99;
    SavitzkyGolayCoefficients(c, 5, 2, 2, 3, 2);
    EXPECT_EQ(c[0], 99);
}

TEST(LinearAlgebra, PolynomialThroughPoints)
{
    const double x[] = {-1, 0, 2, 3}, y[] = {5 - 3 - 1 - 2, 5, 5 + 6 - 4 + 16, 5 + 9 - 9 + 54};
    double c[4];
    PolynomialCoefficients(x, y, 4, c);    // 5 + 3 x - x^2 + 2 x^3
    EXPECT_THAT(c, testing::Pointwise(testing::DoubleNear(1e-12), {5.0, 3.0, -1.0, 2.0}));
    EXPECT_EQ(PowInt(2, -1), 0);
    EXPECT_EQ(PowInt(1.5, 3), 3.375);
    EXPECT_EQ(PowIntInt(0, 0), 1);
}

TEST(LinearAlgebra, ModifiedBesselFunctions)
{
    // the library of the compiler knows them to all digits; the approximations claim some 1e-7
    for (const double x : {0.1, 1.0, 2.0, 2.001, 3.7, 3.8, 10.0, 50.0}) {
        // Ratios are compared because the values span many orders of magnitude: at x = 50, I0 is
        // near 3e20 and K0 near 3e-23. I1 is odd, hence the -1 in the next line.
        EXPECT_NEAR(BesselI0(x) / std::cyl_bessel_i(0, x), 1, 1e-6) << x;
        EXPECT_NEAR(BesselI1(-x) / std::cyl_bessel_i(1, x), -1, 1e-6) << x;
        EXPECT_NEAR(BesselK0(x) / std::cyl_bessel_k(0, x), 1, 1e-6) << x;
        EXPECT_NEAR(BesselK1(x) / std::cyl_bessel_k(1, x), 1, 1e-6) << x;
    }
}

TEST(NumericUtilities, QuadraticInterpolation)
{
    struct Case { const char* what; double p[6], x, y; };
    // Two equal neighbours switch to straight lines: at 1.5 the parabola would give 2.5, the line
    // from (1, 1) to (2, 5) gives 3. Two points at x = 1 count as their mean (1, 3), and the line
    // to (3, 7) passes 5 at x = 2.
    const Case cases[] = {
        {"parabola", {1, 1, 2, 4, 4, 16}, 3, 9},
        {"points in any order", {4, 16, 1, 1, 2, 4}, 3, 9},
        {"beyond the points", {1, 1, 2, 4, 4, 16}, 5, 25},
        {"flat step", {0, 1, 1, 1, 2, 5}, 0.5, 1},
        {"beside a flat step", {0, 1, 1, 1, 2, 5}, 1.5, 3},
        {"two points at one place", {1, 2, 1, 4, 3, 7}, 2, 5},
    };
    for (const Case& c : cases) {
        const double* p = c.p;
        EXPECT_NEAR(InterpolateQuadratic(p[0], p[1], p[2], p[3], p[4], p[5], c.x), c.y, 1e-12) << c.what;
    }
    EXPECT_EQ(InterpolateLinear(2, 7, 2, 9, 5), 7);
}

TEST(NumericUtilities, ErrorFunctionTable)
{
    for (const double x : {-1.0, 0.013, 0.3, 0.455, 2.22, 4.15}) EXPECT_NEAR(TableFunction63(x), std::erf(x), 5e-4) << x;
    EXPECT_EQ(TableFunction63(5), 1);
    EXPECT_EQ(TableFunction63(-5), -1);
    EXPECT_EQ(TableFunction63(0), 0);
    // The lookup answers only where the table goes on at both sides: 2.5 lies between two points,
    // but in the last interval, and gets NoValue.
    const TablePoint line[] = {{0, 0}, {1, 2}, {2, 4}, {3, 6}};
    EXPECT_EQ(TableLookup(0, line, 4), NoValue);
    EXPECT_EQ(TableLookup(1.5, line, 4), 3);
    EXPECT_EQ(TableLookup(2.5, line, 4), NoValue);
}

TEST(MeanStatistics, WeightedMeanAndItsErrors)
{
    MeanRecord a{1, 1, 0, 0}, b{3, 1, 0, 0};
    MeanRecord* const records[] = {&a, &b};
    double result[MeanResultCount];
    CalcWeightedMean(records, 2, result);
    EXPECT_DOUBLE_EQ(result[MeanValue], 2);
    EXPECT_DOUBLE_EQ(result[MeanDeviation], 1);
    EXPECT_DOUBLE_EQ(result[MeanStatisticalError], std::sqrt(0.5));
    EXPECT_EQ(result[MeanInstrumentalError], 0);
    EXPECT_EQ(result[MonteCarloMean], NoValue);

    // both ways to the error agree
    SeedRays(3);
    // The records array points at a and b, so new contents are enough. CalcMeanErrorMC adds its
    // entries to the result that CalcWeightedMean has filled, which is why it runs second.
    a = {10, 2, 0.3, 0.1};
    b = {14, 3, 0.4, 0.2};
    CalcWeightedMean(records, 2, result);
    CalcMeanErrorMC(records, 2, result);
    EXPECT_NEAR(result[MonteCarloMean], result[MeanValue], 0.03);
    EXPECT_NEAR(result[MeanMonteCarloError], result[MeanInstrumentalError], 0.03);

    CalcWeightedMean(records, 0, result);
    EXPECT_EQ(result[MeanValue], NoValue);
}
