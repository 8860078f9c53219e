/*
 * Converts between a nucleus (Z, N) and its values on two axes of the chart, and finds the stretch
 * of a line on which nuclei count. NuclideCodeFromAxes solves two axis values for Z and N,
 * AxisValue goes the other way, and FindAxisRange steps along the running axis, sending every
 * value through the former. Nothing is kept between calls.
 */
#include "nucdata/tables/nuclideaxes.h"

#include "nucdata/tables/isotopemap.h"
#include "platform/novalue.h"

#include <algorithm>
#include <utility>

const AxisNames ChainAxisNames[Axis::Count] = {
    {"Z", "Protons (Z)"},        {"A", "Mass number (A)"},          {"N", "Neutrons (N)"},
    {"N-Z", "Isospin (N-Z)"},    {"N-2Z", "Line (N-2Z)"},           {"<N>/Z", "<N> / Z"},
    {"sum Z=cst", "sum(CS); Z=const"}, {"sum A=cst", "sum(CS); A=const"}, {"sum N=cst", "sum(CS); N=const"}};

namespace {

struct Span {
    int first, end;
};

// Indexed by the axis kinds Z to N-2Z; the end itself is not tried.
constexpr Span AxisSpans[] = {{1, 200}, {1, 700}, {1, 500}, {-199, 499}, {-399, 498}};

bool Passes(int value, int parity)
{
    // Compared with 0 rather than 1, since -3 % 2 is -1 and N-Z can be negative.
    return parity == 0 || (value % 2 != 0) == (parity == 1);
}

}  // namespace

int CountAxisValues(const AxisRange& range)
{
    return static_cast<int>(ListAxisValues(range).size());
}

std::vector<int> ListAxisValues(const AxisRange& range, int repeat)
{
    std::vector<int> values;
    for (int value = range.first; value <= range.last; ++value) {
        if (Passes(value, range.parity)) values.insert(values.end(), std::max(repeat, 0), value);
    }
    return values;
}

int BaseAxisKind(int kind, int& partner)
{
    switch (kind) {
        case Axis::MeanN:
        case Axis::SumZ: partner = Axis::N; return Axis::Z;
        case Axis::SumA: partner = Axis::Z; return Axis::A;
        case Axis::SumN: partner = Axis::Z; return Axis::N;
        default: return kind;
    }
}

int NuclideCodeFromAxes(int kind1, int kind2, int value1, int value2)
{
    const int none = static_cast<int>(NoValue);
    if (kind1 == kind2) return none;
    // A pair kind overwrites kind2 with its partner, so SumA makes the two values A and Z.
    kind1 = BaseAxisKind(kind1, kind2);
    if (kind1 > kind2) {
        std::swap(kind1, kind2);
        std::swap(value1, value2);
    }
    int Z = 0, N = 0;
    int remainder = 0;
    if (kind1 == Axis::Z) {
        Z = value1;
        // kind2 - Axis::N is 1 for N-Z and 2 for N-2Z: Z = 50 with N-2Z = -18 gives N = -18 + 100
        // = 82.
        N = kind2 == Axis::A ? value2 - Z : kind2 == Axis::N ? value2 : value2 + Z * (kind2 - Axis::N);
    } else if (kind1 == Axis::A) {
        const int A = value1;
        if (kind2 == Axis::N) {
            Z = A - value2;
        } else {
            // A - (N-Z) is 2Z and A - (N-2Z) is 3Z: (132 + 18) / 3 = 50. With a remainder no
            // nucleus lies there.
            const int divisor = kind2 == Axis::NminusZ ? 2 : 3;
            Z = (A - value2) / divisor;
            remainder = (A - value2) % divisor;
        }
        N = A - Z;
    } else if (kind1 == Axis::N) {
        N = value1;
        Z = kind2 == Axis::NminusZ ? N - value2 : (N - value2) / 2;
        remainder = kind2 == Axis::NminusZ ? 0 : (N - value2) % 2;
    } else {
        Z = value1 - value2;
        N = 2 * value1 - value2;
    }
    return remainder != 0 || Z <= 0 || N < 0 || Z > MaxZ || N > MaxN ? none : Z * 1000 + N;
}

int AxisValue(int Z, int N, int kind)
{
    switch (kind) {
        case Axis::Z: return Z;
        case Axis::A: return Z + N;
        case Axis::N: return N;
        case Axis::NminusZ: return N - Z;
        case Axis::Nminus2Z: return N - 2 * Z;
        default: return 0;
    }
}

void AxisValuesFromZN(int Z, int N, int kind1, int kind2, bool both, int& value1, int& value2)
{
    value1 = AxisValue(Z, N, both ? kind1 : kind2);
    if (both) value2 = AxisValue(Z, N, kind2);
}

void FindAxisRange(ChartLine& line, int fixedValue, const std::function<int(const Celement&)>& known,
                   bool acceptUnbound)
{
    int running = line.runningKind;
    const int fixed = BaseAxisKind(line.fixedKind, running);
    // Crossed limits, left as an empty range if the running kind is no single axis.
    line.lower = 300;
    line.upper = -300;
    if (running < 0 || running > Axis::Nminus2Z) return;
    for (int value = AxisSpans[running].first; value < AxisSpans[running].end; ++value) {
        const int code = NuclideCodeFromAxes(fixed, running, fixedValue, value);
        if (code < 0) continue;
        const int answer = known(Celement(code / 1000, code % 1000));
        if (answer <= 0 || (answer == IsotopeCode::Unbound && !acceptUnbound)) continue;
        line.lower = std::min(line.lower, value);
        // Values rise, so the last hit stays and gaps do not end the line: hits at 3, 4 and 7 give
        // 3 to 8.
        line.upper = value;
    }
    ++line.upper;
    // Without a hit upper is -299 by now, and lower becomes -298: still empty.
    if (line.upper < line.lower) line.lower = line.upper + 1;
}
