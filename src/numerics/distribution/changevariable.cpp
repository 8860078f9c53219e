// A distribution in another variable.

#include <algorithm>
#include <cmath>
#include <vector>

#include "numerics/distribution/distribution2.h"

double distribution2::ChangeVariable(const double* newX, int mode, const double* grid, bool polynomial)
{
    if (distribution::Integral() == 0) return 0;
    const int direction = RemapUnordered(newX, mode != 0);
    if (mode != 2) grid = nullptr;
    if (direction == 0) {
        if (grid) {
            distribution2 onGrid(*this);
            onGrid.SetXArray(grid);
            onGrid.SampleFrom(*this, LinearMethod, false, true, false);
            *this = onGrid;
        }
        return 1;
    }

    // both variables, in the order in which the new one rises
    Array<double> newAxis(newX, newX + n + 1), oldAxis = abscissae, oldValues = values;
    if (direction < 0) {
        for (Array<double>* v : {&newAxis, &oldAxis, &oldValues}) std::reverse(v->begin(), v->end());
    }
    distribution2 inverse(0, 1, n);
    inverse.SetXArray(newAxis.data());
    inverse.SetValues(oldAxis.data());

    const double first = grid ? grid[0] : mode == 0 ? std::max(newAxis[0], 0.0) : newAxis[0];
    distribution2 result(first, grid ? grid[n] : newAxis[n], n, name, label);
    if (grid) result.SetXArray(grid);
    for (int j = 0; j <= n; j++) {
        const double u = result.abscissae[j];
        const double x = polynomial ? inverse.Interpolate(u) : inverse.SplineValue(u);
        const double value = polynomial ? Interpolate(x) : SplineValue(x, 0, true);
        result.values[j] = std::abs(value * inverse.SplineValue(u, 1));
    }
    result.ResetStatistics();

    // A peak narrower than the grid is shared between the two points around it.
    if (grid && result.distribution::Integral() == 0) {
        const int k = static_cast<int>(std::max_element(oldValues.begin(), oldValues.end()) - oldValues.begin());
        const double x = newAxis[k], peak = oldValues[k];
        if (peak > 0 && x >= first && x <= grid[n]) {
            const int g = static_cast<int>(std::lower_bound(grid, grid + n, x) - grid);
            const double below = g > 0 && grid[g] != x ? (grid[g] - x) / (grid[g] - grid[g - 1]) : 0;
            result.SetBin(g, (1 - below) * peak);
            if (below > 0) result.SetBin(g - 1, below * peak);
        }
    }

    double fraction = 1;
    if (mode == 0 && newAxis[0] < 0) {
        distribution2 whole(newAxis[0], newAxis[n], n);
        for (int j = 0; j <= n; j++) {
            const double u = whole.abscissae[j];
            whole.values[j] = SplineValue(inverse.SplineValue(u)) * inverse.SplineValue(u, 1);
        }
        if (oldAxis[0] > oldAxis[n]) whole.MultiplyValues(-1);    // the derivative was negative
        whole.ResetStatistics();
        fraction = whole.distribution::IntegralFraction(0, newAxis[n]);
    }

    *this = result;
    if (direction < 0) {
        std::reverse(values.begin(), values.end());
        std::reverse(abscissae.begin(), abscissae.end());
    }
    AbscissaeChanged();
    return fraction;
}

int distribution2::RemapUnordered(const double* newX, bool allowNegative)
{
    const int direction = GetArrayDirection(newX, n + 1);
    if (direction != 0) return direction;

    // Where the new variable turns back several old places meet in one new one. Every interval spreads what it holds
    // evenly over the cells between the new values of its ends.
    const auto [smallest, largest] = std::minmax_element(newX, newX + n + 1);
    if (*largest <= 0 && !allowNegative) {
        Clear();
        return 0;
    }
    distribution2 result(allowNegative ? *smallest : std::max(*smallest, 0.0), *largest, n, name, label);
    const double h = result.step;
    for (int i = 0; i < n; i++) {
        const double content = IntervalIntegral(i);
        const double a = std::min(newX[i], newX[i + 1]), b = std::max(newX[i], newX[i + 1]);
        const int first = std::clamp(static_cast<int>((a - result.xmin) / h), 0, n);
        const int last = std::clamp(static_cast<int>((b - result.xmin) / h) + 1, 0, n);
        for (int j = first; j <= last; j++) {
            const double cellLow = j == 0 ? result.xmin : result.abscissae[j] - h / 2;
            const double cellHigh = j == n ? result.xmax : result.abscissae[j] + h / 2;
            const double share = b > a ? (std::min(b, cellHigh) - std::max(a, cellLow)) / (b - a)
                                       : a >= cellLow && (a < cellHigh || j == n);
            if (share > 0) result.values[j] += content * share / (cellHigh - cellLow);
        }
    }
    *this = result;
    AbscissaeChanged();
    return 0;
}
