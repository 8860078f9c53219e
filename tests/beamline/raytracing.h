#pragma once

// Maps measured by tracing single rays through a field, to compare with the matrices of the blocks.
// Rays are x, a, y, b, l, d in m, rad (slopes) and momentum fraction.

#include "beamline/optics/matrix.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <functional>

using Ray = std::array<double, 6>;
using Tracer = std::function<Ray(const Ray&)>;

struct MeasuredMap {
    double first[6][6] = {};
    double second[6][6][6] = {};    // full coefficient of x_j x_k for j >= k
};

// Differences of rays on both sides of the axis.
inline MeasuredMap Measure(const Tracer& trace, double step = 1e-3)
{
    MeasuredMap map;
    const auto ray = [&](int j, double sj, int k, double sk) {
        Ray start{};
        start[j] += sj * step;
        start[k] += sk * step;
        return trace(start);
    };
    const Ray axis = trace({});
    for (int j = 0; j < 6; ++j) {
        if (j == 4) continue;
        const Ray plus = ray(j, 1, j, 0), minus = ray(j, -1, j, 0), plus2 = ray(j, 2, j, 0), minus2 = ray(j, -2, j, 0);
        for (int i = 0; i < 6; ++i) {
            map.first[i][j] = (8 * (plus[i] - minus[i]) - (plus2[i] - minus2[i])) / (12 * step);
            map.second[i][j][j] =
                (16 * (plus[i] + minus[i]) - (plus2[i] + minus2[i]) - 30 * axis[i]) / (24 * step * step);
        }
        for (int k = 0; k < j; ++k) {
            if (k == 4) continue;
            const Ray pp = ray(j, 1, k, 1), pm = ray(j, 1, k, -1), mp = ray(j, -1, k, 1), mm = ray(j, -1, k, -1);
            for (int i = 0; i < 6; ++i) map.second[i][j][k] = (pp[i] - pm[i] - mp[i] + mm[i]) / (4 * step * step);
        }
    }
    return map;
}

constexpr double CmUnits[6] = {0.01, 0.001, 0.01, 0.001, 0.01, 0.01};    // one cm, mrad or % in SI
constexpr double MmUnits[6] = {0.001, 0.001, 0.001, 0.001, 0.001, 0.01};

// Compares the transverse rows, in SI units.
inline void ExpectSameMap(const MeasuredMap& measured, const MATRIX& first, const SecondOrderMap* second,
                          double tolerance)
{
    const double* unit = first.GetUnitsFlag() == OpticsUnits::Cm ? CmUnits : MmUnits;
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 6; ++j) {
            if (j == 4) continue;
            EXPECT_NEAR(first(i, j) * unit[i] / unit[j], measured.first[i][j], tolerance) << "R" << i + 1 << j + 1;
            for (int k = 0; second && k <= j; ++k) {
                if (k == 4) continue;
                EXPECT_NEAR((*second)[i](j, k) * unit[i] / unit[j] / unit[k], measured.second[i][j][k], 30 * tolerance)
                    << "T" << i + 1 << j + 1 << k + 1;
            }
        }
}

// One step of Runge and Kutta of fourth order.
template <size_t N, class Derivative>
std::array<double, N> RungeKutta(const std::array<double, N>& y, double s, double step, const Derivative& derivative)
{
    const auto shifted = [&](const std::array<double, N>& k, double by) {
        std::array<double, N> z = y;
        for (size_t i = 0; i < N; ++i) z[i] += by * k[i];
        return z;
    };
    const auto k1 = derivative(s, y), k2 = derivative(s + step / 2, shifted(k1, step / 2)),
               k3 = derivative(s + step / 2, shifted(k2, step / 2)), k4 = derivative(s + step, shifted(k3, step));
    std::array<double, N> end = y;
    for (size_t i = 0; i < N; ++i) end[i] += step / 6 * (k1[i] + 2 * k2[i] + 2 * k3[i] + k4[i]);
    return end;
}
