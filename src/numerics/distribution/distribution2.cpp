/*
 * Gives a distribution freely placed, stored abscissae, with sorting, range queries and a clean-up
 * of gaps and duplicates, and builds energy grids. The stored abscissae are the real axis; xmin,
 * xmax and step are derived from their two ends. Code that moves points must therefore finish with
 * AbscissaeChanged, which renews these limits and makes the statistics and the cached order stale.
 * In the other direction, a new even grid set by the base class arrives through FollowGrid and
 * overwrites the free abscissae.
 */
#include "numerics/distribution/distribution2.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "platform/novalue.h"

distribution2::distribution2(double first, double last, int count, std::string nameText, std::string labelText)
    : distribution(first, last, count, std::move(nameText), std::move(labelText)), abscissae(n + 1)
{
    FollowGrid();
}

distribution2::distribution2(const distribution& other) : distribution(other), abscissae(n + 1) { FollowGrid(); }

distribution2& distribution2::operator=(const distribution2& other)
{
    // Copy and not the base assignment, whose FollowGrid would lay an even grid first. The cached
    // order stays valid because the same abscissae come with it.
    Copy(other);
    abscissae = other.abscissae;
    order = other.order;
    return *this;
}

void distribution2::AssignFromDistribution(const distribution& other) { Assign(other); }

void distribution2::FollowGrid()
{
    abscissae.resize(n + 1);
    for (int i = 0; i <= n; i++) abscissae[i] = GetBinX(i);
    order.known = false;
}

void distribution2::UpdateLimits()
{
    // The limits are the first and last point, not the extremes, and step is the mean spacing with
    // its sign: 0, 1, 4 gives 2.
    xmin = abscissae[0];
    xmax = abscissae[n];
    step = (xmax - xmin) / std::max(n, 1);
}

// Takes new abscissae for good.
void distribution2::AbscissaeChanged()
{
    UpdateLimits();
    ResetStatistics();
    order.known = false;
}

// ---- order

int GetArrayDirection(const double* array, int count)
{
    // Compares the net distance with the whole way, so tiny backward steps are tolerated. 0, 2, 1,
    // 3 has way 4 and distance 3, hence 0 for unordered; a single point or equal ones count as
    // ascending.
    double way = 0, distance = 0;
    for (int i = 0; i + 1 < count; i++) {
        way += std::abs(array[i + 1] - array[i]);
        distance += array[i + 1] - array[i];
    }
    if (way == 0 || 1 - distance / way < 1e-7) return 1;
    return 1 + distance / way < 1e-7 ? -1 : 0;
}

void distribution2::FindOrder() const
{
    const auto [low, high] = std::minmax_element(abscissae.begin(), abscissae.end());
    order.direction = GetArrayDirection(abscissae.data(), n + 1);
    order.low = static_cast<int>(low - abscissae.begin());
    order.high = static_cast<int>(std::find(abscissae.begin(), high, *high) - abscissae.begin());
    order.known = true;
}

int distribution2::CheckOrder() const
{
    const int half = n / 2;
    double front = 0, back = 0;
    // Outer points weigh more, so this also decides for unordered points. For 0, 3, 1, 2, 5 the
    // sums are 3 and 12, giving 1; a tie gives -1.
    for (int i = 0; i < half; i++) {
        front += (half - i) * abscissae[i];
        back += (half - i) * abscissae[n - i];
    }
    return back > front ? 1 : -1;
}

void distribution2::ReverseIfDescending()
{
    if (abscissae[0] > abscissae[n]) {
        std::reverse(abscissae.begin(), abscissae.end());
        std::reverse(values.begin(), values.end());
    }
    AbscissaeChanged();
}

bool distribution2::SortByX(int* places)
{
    const int direction = GetDirection();
    if (places) std::iota(places, places + n + 1, 0);
    if (direction > 0) UpdateLimits();
    if (direction < 0) ReverseIfDescending();
    if (direction != 0) return false;

    // Selection sort that moves the values along. places[i] is the place swapped with i at that
    // step, not the origin of the point: 3, 1, 2 gives 1, 2, 2. Repeating these swaps in rising i
    // sorts a parallel array alike.
    for (int i = 0; i < n; i++) {
        const int m = static_cast<int>(std::min_element(abscissae.begin() + i, abscissae.end()) - abscissae.begin());
        std::swap(abscissae[i], abscissae[m]);
        std::swap(values[i], values[m]);
        if (places) places[i] = m;
    }
    AbscissaeChanged();
    return true;
}

void SortIndex(int count, double* values, short* index)
{
    if (index) std::iota(index, index + count, static_cast<short>(0));
    // index travels with the values and ends as the origin of each: 30, 10, 20 gives 1, 2, 0.
    // Being short, it limits count to 32768.
    for (int i = 0; i + 1 < count; i++) {
        const int m = static_cast<int>(std::min_element(values + i, values + count) - values);
        std::swap(values[i], values[m]);
        if (index) std::swap(index[i], index[m]);
    }
}

void SortRanks(int count, double* values, short* index)
{
    SortIndex(count, values, index);
    if (!index) return;
    // Turns origins into ranks, so 30, 10, 20 gives 2, 0, 1. The copy is needed because index is
    // overwritten meanwhile.
    const Array<short> sorted(index, index + count);
    for (int place = 0; place < count; place++) index[sorted[place]] = static_cast<short>(place);
}

// ---- extremes of the abscissae

int distribution2::GetMinXIndex() const
{
    int best = 0;
    for (int i = 1; i <= n; i++) {
        if (HasValue(abscissae[i]) && (!HasValue(abscissae[best]) || abscissae[i] < abscissae[best])) best = i;
    }
    return best;
}

int distribution2::GetMaxXIndex() const
{
    int best = 0;
    for (int i = 1; i <= n; i++) {
        if (HasValue(abscissae[i]) && (!HasValue(abscissae[best]) || abscissae[i] > abscissae[best])) best = i;
    }
    return best;
}

double distribution2::GetMinPopulatedX(const double* weights) const
{
    const double* w = weights ? weights : values.data();
    double smallest = 1e50;
    for (int i = 0; i <= n; i++) {
        if (w[i] != 0) smallest = std::min(smallest, abscissae[i]);
    }
    return smallest;
}

double distribution2::GetMaxPopulatedX(const double* weights) const
{
    const double* w = weights ? weights : values.data();
    double largest = -1e50;
    for (int i = 0; i <= n; i++) {
        if (w[i] != 0) largest = std::max(largest, abscissae[i]);
    }
    return largest;
}

// ---- all abscissae

void distribution2::SetXArray(const double* array)
{
    std::copy_n(array, n + 1, abscissae.begin());
    AbscissaeChanged();
}

void distribution2::TakeXArray(double* array)
{
    std::copy(abscissae.begin(), abscissae.end(), array);
    FollowGrid();
    ResetStatistics();
}

void distribution2::CopyXFrom(const distribution2& other) { SetXArray(other.abscissae.data()); }

void distribution2::SetXFromGrid(const distribution& other)
{
    for (int i = 0; i <= n; i++) abscissae[i] = other.GetBinX(i);
    AbscissaeChanged();
}

void distribution2::SwapAxes()
{
    std::swap(abscissae, values);
    AbscissaeChanged();
}

void distribution2::SetLimits(double x1, double x2)
{
    distribution::SetLimits(x1, x2);
    ResetStatistics();
}

void distribution2::ShiftAxis(double offset)
{
    for (double& x : abscissae) x += offset;
    AbscissaeChanged();
}

void distribution2::ScaleAxis(double factor, bool reorder)
{
    if (factor == 1) return;
    if (std::abs(factor * step) < 1e-6 && std::abs(factor) < 1e-5) {
        SetLimits(-1e-5, 1e-5);
        std::fill(values.begin(), values.end(), 0.0);
        values[n / 2] = 1;
        return;
    }
    for (double& x : abscissae) x *= factor;
    AbscissaeChanged();
    if (reorder) ReverseIfDescending();
}

void distribution2::CropToNonZero()
{
    const auto [first, last] = FindPopulatedPart();
    values = Array<double>(values.begin() + first, values.begin() + last + 1);
    abscissae = Array<double>(abscissae.begin() + first, abscissae.begin() + last + 1);
    // Must precede AbscissaeChanged, which reads the last point through n. Values 0, 0, 3, 5, 0
    // leave n = 1; with all values 0 a single point remains.
    n = last - first;
    AbscissaeChanged();
}

void distribution2::Regularize()
{
    SortByX();
    // Twice the mean spacing: 0, 1, 2, 9 has step 3 and gap 6, so one point is added at 8. The new
    // arrays are filled apart because the loop still reads the old ones.
    const double gap = 2 * step;
    Array<double> newX, newValues;
    const auto add = [&](double x, double v) {
        newX.push_back(x);
        newValues.push_back(v);
    };
    const auto defined = [&](int i) { return HasValue(abscissae[i]) && HasValue(values[i]); };
    double before = NoValue;
    for (int i = 0; i <= n;) {
        if (!defined(i)) {
            // An undefined point breaks the chain, so no points are interpolated across it.
            before = NoValue;
            i++;
            continue;
        }
        const double x = abscissae[i];
        if (HasValue(before) && gap > 0) {
            for (double between = before + gap; between < x - 1e-9 * gap; between += gap) {
                add(between, Interpolate(between));
            }
        }
        double sum = 0;
        int equal = 0;
        // Points on one abscissa merge into their mean, 4 and 6 into 5. The first is known to be
        // defined, so equal is at least 1.
        for (; i <= n && abscissae[i] == x; i++) {
            if (!defined(i)) continue;
            sum += values[i];
            equal++;
        }
        add(x, sum / equal);
        before = x;
    }
    if (newX.empty()) return;    // nothing in it is defined
    abscissae = std::move(newX);
    values = std::move(newValues);
    n = static_cast<int>(values.size()) - 1;
    AbscissaeChanged();
}

// ---- energy grid

void BuildEnergyGrid(double* grid, int count, double upper, double lower, bool shift)
{
    constexpr double Lowest = 0.001, Tolerance = 0.0001;
    if (count < 1) return;
    double start = shift ? Lowest : std::max(lower, Lowest);
    // The range is laid as if it began at 0.001 and moved back at the end: 5 to 10 is built as
    // 0.001 to 5.001.
    if (shift) upper -= lower - Lowest;
    if (!(upper > start)) upper = start + 1;
    const double end = 0.999999 * upper;

    // Each step is longer than the one before by a growing factor; the divisor decides where the last one ends.
    const double offset = (count - 1) * 0.0625;
    // Returns the last energy, which falls as the divisor grows; the cap keeps a tiny divisor from
    // overflowing to infinity.
    const auto lay = [&](double divisor) {
        grid[0] = start;
        for (int i = 1; i < count; i++) grid[i] = std::min(grid[i - 1] * (1 + (grid[i - 1] + offset) / divisor), 1e100);
        return grid[count - 1];
    };
    if (count == 1) {
        grid[0] = start;
        return;
    }
    // The divisor is first enclosed: large has to end the grid at or below the wanted end, small
    // at or above it.
    double small = 1e-3, large = 1;
    while (lay(large) > end && large < 1e30) large *= 2;
    while (lay(small) < end && small > 1e-30) small /= 2;
    // Bisects by the geometric mean, as the bracket may span many decades. The condition itself
    // lays each trial, so grid already holds the accepted one when the loop stops.
    for (int i = 0; i < 200 && std::abs(lay(std::sqrt(small * large)) - end) > Tolerance; i++) {
        (grid[count - 1] > end ? small : large) = std::sqrt(small * large);
    }
    if (shift) {
        for (int i = 0; i < count; i++) grid[i] += lower - Lowest;
    }
}
