/*
 * Runs the Levenberg-Marquardt minimizer on sample problems with known minima and on small fits
 * worked out by hand. Fit drives the self test and reads the solution and the final sum of squares
 * back out of its log, so the tests built on it depend on the layout of that text. The covariance
 * and failure tests call the dlevmar functions directly and look at what these return and fill in.
 */
#include "numerics/fit/levmar.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <cstring>
#include <string>
#include <vector>

#include "numerics/fit/levmarselftest.h"

namespace {

struct Result {
    int iterations;
    std::string log;
    std::vector<double> p;
    double squares;
};

Result Fit(int problem, bool analytic, bool box)
{
    // In levmar's order: the scale of the starting damping, the stopping limits for gradient, step
    // and squared error, and the step for difference derivatives.
    double opts[] = {1e-3, 1e-15, 1e-15, 1e-20, 1e-6};
    char* text = nullptr;
    std::size_t size = 0;
    std::FILE* file = open_memstream(&text, &size);
    Result r;
    r.iterations = LevmarSelfTest(file, problem, analytic, box, 1000, opts);
    // The stream sets text and size when flushed or closed, so this must come before the copy. The
    // buffer belongs to the caller, who frees it.
    std::fclose(file);
    r.log = text;
    std::free(text);
    const char* at = std::strstr(r.log.c_str(), "Solution: ") + 10;
    // Two characters follow each number, hence end + 2, and the newline ends the list.
    for (char* end; *at != '\n'; at = end + 2) r.p.push_back(std::strtod(at, &end));
    r.squares = std::strtod(std::strstr(std::strstr(r.log.c_str(), "Minimization"), "\n1: ") + 4, nullptr);
    return r;
}

}    // namespace

// Minima from the literature: More, Garbow and Hillstrom, ACM TOMS 7 (1981) 17 (0 to 6); Hock and Schittkowski, Test
// Examples for Nonlinear Programming Codes (1981); the zeros of the rest are seen at once. An empty p: not unique.
TEST(Levmar, SampleProblems)
{
    struct Case { int problem; double squares; std::vector<double> p; double boxSquares, tolerance = 1e-9; };
    // A sum of squares is never negative, so -1 can mark a bounded minimum that is not compared.
    constexpr double Unknown = -1;
    const Case cases[] = {
        {0, 0, {}, 0, 1e-4},    // the valley as one number: the steps can only zigzag
        {1, 1e4, {1, 1}, 1e4},
        {2, 0, {0, 0}, 0},
        {3, 0, {1, 1, 1, 1}, Unknown},
        {4, 8.79458e-5, {2.48178, 6.18135, 3.50224}, 8.79458e-5},
        {5, 5.46489e-5, {0.375410, 1.935847, -1.464687, 0.01286753, 0.02212270}, 5.46489e-5},
        {6, 0, {1, 0, 0}, 0},
        {7, 0, {}, 0},
        {8, 0, {}, 0},
        {9, 0, {}, 0},
        {10, 0, {}, 0},
        {11, 0, {1, 1}, 0},
        {12, 0, {0, 0}, 0.04},
        {13, 0, {1, 1, 1, 1}, 5.57281e-3},
        {14, 0, {1, 1, 1, 1}, 0},
        {15, 0, {}, 0},
    };
    for (const Case& c : cases) {
        for (const bool analytic : {false, true}) {
            for (const bool box : {false, true}) {
                SCOPED_TRACE("problem " + std::to_string(c.problem) + (analytic ? ", exact derivatives" : "") +
                             (box ? ", bounded" : ""));
                const Result r = Fit(c.problem, analytic, box);
                EXPECT_GT(r.iterations, 0);
                const double expected = box ? c.boxSquares : c.squares;
                if (expected != Unknown) {
                    // The relative part serves large minima such as 1e4, the absolute one those at
                    // 0, where the first term vanishes.
                    EXPECT_NEAR(r.squares, expected, 1e-4 * expected + c.tolerance) << r.log;
                }
                // Bounds can shut out the free minimum, so the parameters are compared only
                // without them.
                if (!box && !c.p.empty()) {
                    for (std::size_t i = 0; i < c.p.size(); i++) EXPECT_NEAR(r.p[i], c.p[i], 0.01) << r.log;
                }
            }
        }
    }
}

TEST(Levmar, LogTellsWhatWasDone)
{
    const Result wood = Fit(3, true, true);
    EXPECT_THAT(wood.log, testing::StartsWith("Jacob: No,  Box: Yes\nLow Bounds:-2  -2  -2  -2  \nUpp Bounds:+0.9  +0.9  "
                                              "+0.9  +0.9  \n\n-----------------------------------\n"
                                              "==>  Results for Wood's function(3):\nLevenberg-Marquardt returned "));
    for (const double p : wood.p) EXPECT_LE(p, 0.9);
    EXPECT_THAT(wood.log, testing::HasSubstr("\n4: 1.000e-06\tdelta      aprrox.step\n\nMinimization info:\n0: "));
    // A problem number outside the list falls back to problem 0.
    EXPECT_THAT(Fit(99, false, false).log, testing::HasSubstr("Rosenbrock function(0)"));

    // exact derivatives agree with the function
    const Result meyer = Fit(4, true, false);
    EXPECT_THAT(meyer.log, testing::StartsWith("---- gradient start \ngradient 0, err "));
    // In levmar's derivative check 1 means correct and 0 wrong. The 6 is the length of the text
    // searched for, and stepping over it moves the search on.
    for (std::size_t at = 0; (at = meyer.log.find(", err ", at)) != std::string::npos; at += 6) {
        EXPECT_GT(std::strtod(meyer.log.c_str() + at + 6, nullptr), 0.5);
    }
}

// A straight line through points with a known scatter: the covariance is the textbook one.
TEST(Levmar, Covariance)
{
    double x[] = {1.1, 2.9, 5.2, 6.8, 9.0}, p[] = {0, 0}, covariance[4];
    const LevmarFunction line = [](double* q, double* hx, int, int n, void*) {
        for (int i = 0; i < n; i++) hx[i] = q[0] + q[1] * i;
    };
    dlevmar_dif(line, p, x, 2, 5, 100, nullptr, nullptr, nullptr, covariance, nullptr);
    EXPECT_NEAR(p[1], 1.97, 1e-6);
    EXPECT_NEAR(p[0], 1.06, 1e-6);
    // Five points less two parameters leave 3 degrees of freedom. The normal matrix has the rows
    // (5, 10) and (10, 30) and the determinant 50, so its inverse holds 30/50, -10/50 and 5/50 =
    // 1/10.
    const double variance = (0.04 * 0.04 + 0.13 * 0.13 + 0.2 * 0.2 + 0.17 * 0.17 + 0.06 * 0.06) / 3;
    EXPECT_NEAR(covariance[3], variance / 10, 1e-6);
    EXPECT_NEAR(covariance[0], variance * 30 / 50, 1e-6);
    EXPECT_NEAR(covariance[1], -variance * 10 / 50, 1e-6);
}

TEST(Levmar, InvalidValuesAreAFailure)
{
    double p[] = {1}, info[10], x[] = {0, 0};
    const LevmarFunction nonsense = [](double*, double* hx, int, int, void*) { hx[0] = hx[1] = std::nan(""); };
    EXPECT_EQ(dlevmar_dif(nonsense, p, x, 1, 2, 100, nullptr, info, nullptr, nullptr, nullptr), -1);
    // Reason 7 is levmar's code for a function that returned NaN or infinity.
    EXPECT_EQ(info[6], 7);
    // A lower bound above the upper one leaves no allowed value.
    double lower[] = {2}, upper[] = {1};
    EXPECT_EQ(dlevmar_bc_dif(nonsense, p, x, 1, 2, lower, upper, nullptr, 9, nullptr, info, nullptr, nullptr, nullptr), -1);
}
