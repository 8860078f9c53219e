#pragma once

#include "plotdata/plot.h"

#include <algorithm>

// What the plots of the set-up utilities share.

// Three columns of two, filled column by column.
constexpr PanePlace SixPanes[] = {{0, 1000, 333, 500}, {0, 500, 333, 0},       {334, 1000, 666, 500},
                                  {334, 500, 666, 0},  {667, 1000, 1000, 500}, {667, 500, 1000, 0}};

inline Curve MakeCurve(std::string legend, std::vector<double> x, std::vector<double> y)
{
    Curve curve(std::move(legend));
    curve.x = std::move(x);
    curve.y = std::move(y);
    return curve;
}

// On both sides by a share of its span, or by the least margin.
inline ValueRange Widen(ValueRange range, double share, double least = 0)
{
    const double margin = std::max(share * (range.high - range.low), least);
    return range.IsEmpty() ? range : ValueRange{range.low - margin, range.high + margin};
}
