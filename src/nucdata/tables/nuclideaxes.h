#pragma once

#include "nucdata/element.h"

#include <functional>
#include <vector>

// Lines through the chart of nuclides. Its axes can be any of Z, A, N, N - Z and N - 2Z; four further kinds stand for a
// pair of them.
namespace Axis {
enum : int { Z, A, N, NminusZ, Nminus2Z, MeanN, SumZ, SumA, SumN, Count };
}
struct AxisNames {
    const char* name;     // "N-Z"
    const char* title;    // "Isospin (N-Z)"
};
extern const AxisNames ChainAxisNames[Axis::Count];

struct AxisRange {
    int first = 0, last = 0;
    int spare = 0;
    int parity = 0;    // 0 all values, 1 odd, 2 even
};
int CountAxisValues(const AxisRange& range);
std::vector<int> ListAxisValues(const AxisRange& range, int repeat = 1);

// Z x 1000 + N of the nucleus with these two axis values, -777 when there is none.
int NuclideCodeFromAxes(int kind1, int kind2, int value1, int value2);
int BaseAxisKind(int kind, int& partner);    // replaces a kind that is a pair of axes; others stay, and the partner too
int AxisValue(int Z, int N, int kind);
// With both, the values on the two axes; otherwise only value1, the one on the second axis.
void AxisValuesFromZN(int Z, int N, int kind1, int kind2, bool both, int& value1, int& value2);

// The part of a line with known nuclei: lower to upper, upper not included; empty when there are none.
struct ChartLine {
    int fixedKind = Axis::Z;
    int runningKind = Axis::N;
    int lower = 0, upper = 0;
};
// known: a code above 0 for a nucleus that counts, as GetIsotopeCode or GetHalfLifeSourceCode; 15, unbound, only counts
// when asked for.
void FindAxisRange(ChartLine& line, int fixedValue, const std::function<int(const Celement&)>& known,
                   bool acceptUnbound = false);
