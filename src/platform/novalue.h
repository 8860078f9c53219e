#pragma once

#include <cmath>

// What a calculation returns when it has no answer. Ask before computing on.
constexpr double NoValue = -777;
constexpr bool HasValue(double x) { return x != NoValue; }
// For files: infinite and undefined results are no value either.
inline double FiniteOrNoValue(double x) { return std::isfinite(x) ? x : NoValue; }
