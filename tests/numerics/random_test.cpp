/*
 * Checks the random generator first as a bare sequence, against a published value and for
 * repetition, and then through the distributions built on it. The distributions are judged by
 * mean, width and limits over many draws. All draws come from one global sequence, so each test
 * seeds it before drawing and gives the same result on every run.
 */
#include "numerics/random.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>
#include <vector>

TEST(Random, MinimalStandardGenerator)
{
    // Park and Miller, Comm. ACM 31 (1988) 1192: word 1 leads to 1043618065 after 10000 steps
    SeedRandom(1 ^ 123459876);
    double u = 0;
    for (int i = 0; i < 10000; i++) u = RandomUniform();
    EXPECT_DOUBLE_EQ(u, 1043618065 / 2147483647.0);
}

TEST(Random, ALongRunNeverRepeatsABlock)
{
    // a block that comes back after ten million numbers would count the same rays twice
    SeedRandom(13);
    std::vector<double> start(5), block(5);
    for (double& u : start) u = RandomUniform();
    for (int i = 0; i < 30'000'000; i++) {
        const double u = RandomUniform();
        // Equal words give equal doubles, so an exact comparison is right. A full period has
        // 2147483646 words, and 30 million draws should not meet the first one again.
        if (u != start[0]) continue;
        for (double& v : block) v = RandomUniform();
        ADD_FAILURE() << "the first number came back after " << i;
        break;
    }
}

TEST(Random, Shapes)
{
    struct Case { const char* what; std::function<double()> draw; double mean, sigma, lowest, highest; };
    constexpr double pi = std::numbers::pi;
    // The split Gaussian picks a side in proportion to its width: mean sqrt(2 / pi) * (3 - 1),
    // variance (1 - 2 / pi) * 4 + 1 * 3 = 7 - 8 / pi. On the border, half the points are expected
    // at y = 0 or 1, whatever the side lengths: variance 0.5 / 4 + 0.5 / 12 = 1 / 6.
    const Case cases[] = {
        {"uniform", RandomUniform, 0.5, std::sqrt(1 / 12.0), 0, 1},
        {"Gaussian", [] { return RandomGauss(5, 2); }, 5, 2, -7, 17},
        {"Gaussian of no width", [] { return RandomGauss(5, -1); }, 5, 0, 5, 5},
        {"split Gaussian", [] { return RandomAsymGauss(0, 1, 3); }, 2 * std::sqrt(2 / pi), std::sqrt(7 - 8 / pi), -6, 18},
        {"half Gaussian", [] { return RandomAsymGauss(1, 0, 2); }, 1 + 2 * std::sqrt(2 / pi), 2 * std::sqrt(1 - 2 / pi), 1, 13},
        {"cut Gaussian", [] { return RandomTruncGauss(1, 1, 0.05); }, 1, 0.5396, 0, 2},
        {"cut Gaussian of no width", [] { return RandomTruncGauss(4, 0, 0); }, 4, 0, 4, 4},
        {"polar angle", RandomPolarAngle, pi / 2, std::sqrt(pi * pi / 4 - 2), 0, pi},
        {"azimuth", RandomAzimuth, pi, pi / std::sqrt(3), 0, 2 * pi},
        {"radius in a disk", [] { double x, y; RandomPointInDisk(DiskArea, 3, x, y); return std::hypot(x, y); },
         2, std::sqrt(0.5), 0, 3.0001},
        {"x in a rectangle", [] { double x, y; RandomPointOnRectangle(RectangleArea, 5, 1, 0, 1, x, y); return x; },
         3, 4 / std::sqrt(12), 1, 5},
        {"y on a border", [] { double x, y; RandomPointOnRectangle(RectangleBorder, 5, 1, 0, 1, x, y); return y; },
         0.5, std::sqrt((0.5 + 1 / 6.0) / 4 * 1.0), 0, 1},
        {"unknown place", [] { double x, y; RandomPointOnRectangle(5, 5, 1, 0, 1, x, y); return x + y; }, 0, 0, 0, 0},
    };
    // Seeded once for all cases, so a case put in the middle changes the numbers that later ones
    // draw.
    SeedRandom(4);
    constexpr int Draws = 200000;
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        double sum = 0, squares = 0, lowest = 1e300, highest = -1e300;
        for (int i = 0; i < Draws; i++) {
            const double x = c.draw();
            sum += x;
            squares += (x - c.mean) * (x - c.mean);
            lowest = std::min(lowest, x);
            highest = std::max(highest, x);
        }
        // Five standard errors of the mean: for the uniform case 5 * 0.2887 / 447 = 0.0032. With
        // sigma 0 both tolerances vanish, and each draw must hit the mean exactly.
        EXPECT_NEAR(sum / Draws, c.mean, 5 * c.sigma / std::sqrt(Draws));
        EXPECT_NEAR(std::sqrt(squares / Draws), c.sigma, 0.01 * c.sigma);
        EXPECT_GE(lowest, c.lowest);
        EXPECT_LE(highest, c.highest);
    }
}
