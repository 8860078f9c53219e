#pragma once

#include <cmath>
#include <utility>

// Small functions of the inner loops: interpolation through two or three points and short forms.

// Value at x of the line through two points, also outside them; y1 when both stand at the same x.
inline double InterpolateLinear(double x1, double y1, double x2, double y2, double x)
{
    if (x1 == x2) return y1;
    return ((y1 - y2) * x - y1 * x2 + y2 * x1) / (x1 - x2);
}

// Value at x of the parabola through three points in any order, also outside them. Flat steps stay flat, and two points
// at the same x count as one at their mean, so that a measured table never overshoots there.
double InterpolateQuadratic(double x1, double y1, double x2, double y2, double x3, double y3, double x);

struct TablePoint {
    double x, y;
};

// Parabola through the points around x of an ascending table; NoValue at or below its first point and behind the
// last but one.
double TableLookup(double x, const TablePoint* table, int count);

// The error function erf(x) from a table.
double TableFunction63(double x);

// Where a function with a single minimum between a and b has it, by golden sections.
template <class Function>
double FindMinimum(double a, double b, double precision, Function f)
{
    constexpr double ratio = 0.6180339887498949;
    double x1 = b - ratio * (b - a), x2 = a + ratio * (b - a);
    double f1 = f(x1), f2 = f(x2);
    while (b - a > precision) {
        if (f1 < f2) {
            b = x2, x2 = x1, f2 = f1;
            f1 = f(x1 = b - ratio * (b - a));
        } else {
            a = x1, x1 = x2, f1 = f2;
            f2 = f(x2 = a + ratio * (b - a));
        }
    }
    return (a + b) / 2;
}

constexpr double Sqr(double x) { return x * x; }
constexpr double Cube(double x) { return x * x * x; }
inline double Hypot4(double a, double b, double c, double d)
{
    const double sum = a * a + b * b + c * c + d * d;
    return sum > 0 ? std::sqrt(sum) : 0;
}

inline void SwapDouble(double& a, double& b) { std::swap(a, b); }
inline void SwapInt(int& a, int& b) { std::swap(a, b); }
inline void SwapShort(short& a, short& b) { std::swap(a, b); }

// Widens a range to hold the value. True once the range has a width. Start it with (+1e50, -1e50).
inline bool UpdateMinMax(double value, double& minimum, double& maximum)
{
    if (value < minimum) minimum = value;
    if (value > maximum) maximum = value;
    return minimum < maximum;
}

// n!, 1 for n = 0.
inline long double Factorial(int n) { return std::tgamma(static_cast<long double>(n) + 1); }
// One over the number of ways to take k out of n; 1 when n < k.
inline long double InverseBinomial(int n, int k) { return n < k ? 1 : Factorial(k) * Factorial(n - k) / Factorial(n); }

void ZeroDoubles(double* array, int count);
void FillDoubles(double* array, double value, int size_bytes);
void CopyDoubles(double* destination, const double* source, int count);

// The point at or below a place on a grid, from 0 to the last one, whatever the place is: also infinite or no number.
inline int IndexWithin(double place, int last) { return !(place > 0) ? 0 : place < last ? static_cast<int>(place) : last; }
