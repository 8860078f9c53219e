/*
 * Builds and samples an inverted cumulative table, with the share from 0 to 1 as abscissa and the
 * quantity as value. Init and InitUnit add up weights point by point, and both end in
 * NormalizeShares, which divides by the total. Sample then reads the table at a uniform random
 * number, so likely stretches of the quantity take up more of the axis.
 */
#include "numerics/distribution/distribution2p.h"

#include <algorithm>

#include "numerics/random.h"

distribution2P::distribution2P(int n) : distribution2(0, 1, n, "prob", "unit") {}

distribution2P::distribution2P(int n, double a, double b, int method, bool log, const distribution& source)
    : distribution2P(n)
{
    InitProb(a, b, method, log, source);
}

void distribution2P::InitProb(double a, double b, int method, bool log, const distribution& source)
{
    Init(a, b, method, log, source);
}

void distribution2P::InitProbEx(double a, double b, int method, bool log, const distribution2& source)
{
    Init(a, b, method, log, source);
}

// With n = 2 and densities 1, 1, 3 the trapezoids add up to 0, 1, 3 and the shares become 0, 1/3,
// 1. The constant step is left out, as NormalizeShares would divide it away.
template <class Source>
void distribution2P::Init(double a, double b, int newMethod, bool log, const Source& source)
{
    low = std::min(a, b);
    high = a == b ? low + 1 : std::max(a, b);
    method = newMethod;
    logFlag = log;
    const auto x = [this](int i) { return low + i * (high - low) / std::max(n, 1); };
    const auto density = [&](int i) { return std::max(source.ValueExtrapolated(x(i), method, log, true), 0.0); };
    double sum = 0, before = density(0);
    SetXY(0, 0, x(0));
    for (int i = 1; i <= n; i++) {
        const double next = density(i);
        SetXY(i, sum += (before + next) / 2, x(i));
        before = next;
    }
    NormalizeShares();
}

void distribution2P::InitUnit(int newMethod, bool log, const distribution& weights)
{
    low = 0;
    high = n;
    method = newMethod;
    logFlag = log;
    double sum = 0;
    SetXY(0, 0, 0);
    for (int i = 1; i <= n; i++) SetXY(i, sum += std::max(weights.GetValueAt(i), 0.0), i);
    NormalizeShares();
}

void distribution2P::NormalizeShares()
{
    // an empty source leaves every place equally likely
    const double total = abscissae[n];
    for (int i = 0; i <= n; i++) SetX(i, total > 0 ? abscissae[i] / total : static_cast<double>(i) / std::max(n, 1));
    UpdateLimits();
}

double distribution2P::Sample() const { return Interpolate(RandomUniform(), method, logFlag); }
