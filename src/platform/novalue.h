#pragma once

// What a calculation returns when it has no answer. Ask before computing on.
constexpr double NoValue = -777;
constexpr bool HasValue(double x) { return x != NoValue; }
