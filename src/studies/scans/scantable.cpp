#include "studies/scans/scantable.h"

#include "numerics/distribution/distribution.h"
#include "platform/novalue.h"

#include <algorithm>

// ---------------------------------------------------------------- one parameter

ScanTable::ScanTable(std::vector<double> points, int quantities)
    : x(std::move(points)), y(quantities, std::vector<double>(x.size(), NoValue))
{
}

double ScanTable::GetMax(int quantity) const { return std::max(std::ranges::max(y[quantity]), 0.0); }

int ScanTable::FindBest(int quantity) const { return int(std::ranges::max_element(y[quantity]) - y[quantity].begin()); }

int ScanTable::Insert(double at)
{
    const int point = int(std::ranges::lower_bound(x, at) - x.begin());
    x.insert(x.begin() + point, at);
    for (std::vector<double>& values : y) values.insert(values.begin() + point, NoValue);
    return point;
}

Curve ScanTable::MakeCurve(int quantity, std::string legend) const
{
    Curve curve(std::move(legend));
    curve.x = x;
    curve.y = y[quantity];
    return curve;
}

distribution ScanTable::Sample(int quantity) const
{
    distribution values(x.front(), x.back(), GetCount() - 1);
    for (int i = 0; i < GetCount(); ++i) values.SetValueAt(i, y[quantity][i]);
    return values;
}

double ScanTable::FindOptimum(int quantity) const
{
    if (!(GetMax(quantity) > 0)) return NoValue;
    const distribution values = Sample(quantity);
    const double refined = values.GetRefinedMaxPosition(1), best = x[values.GetMaxIndex()];
    // Smoothing drags a peak of few points towards its tail. The top lies nearer to the best point than to any other.
    return std::abs(refined - best) <= std::abs(values.GetBinWidth()) * 0.6 ? refined : best;
}

void ScanTable::Smooth(int quantity, bool logarithms)
{
    distribution values = Sample(quantity);
    values.Smooth(logarithms, true);
    for (int i = 0; i < GetCount(); ++i) y[quantity][i] = values.GetValueAt(i);
}

ValueRange GetRateRange(const std::vector<Curve>& curves, double below, double above)
{
    const ValueRange values = GetYRange(curves, Scale::Log);
    return values.IsEmpty() ? ValueRange{0.1, 1} : ValueRange{below * values.low, above * values.high};
}

// ---------------------------------------------------------------- two parameters

double GridAxis::GetStep() const
{
    const double step = (high - low) / std::max(points - 1, 1);
    return step < 1e-10 ? 1 : step;
}

void GridAxis::Repair()
{
    constexpr int MostPoints = 1000;
    if (low == high) high = low + 1;
    if (high < low) std::swap(low, high);
    points = std::clamp(points, 1, MostPoints);
    if (points == 1) high = low;
}

ScanGrid::ScanGrid(GridAxis first, GridAxis second)
    : first(first), second(second), values(first.points * second.points, NoValue)
{
}

void ScanGrid::Set(int cell, double value)
{
    values[cell] = value;
    extremes.Update(value, GetFirst(cell), GetSecond(cell), cell);
}

void ScanGrid::AddPane(Plot& plot, std::string firstTitle, std::string secondTitle, Scale colours, int markedCell,
                       double lowestLimit) const
{
    const double dx = first.GetStep() / 2, dy = second.GetStep() / 2;
    const auto limits = [&](const GridAxis& axis, double margin) {
        return ValueRange{std::max(axis.low - margin, lowestLimit), axis.At(axis.points - 1) + margin};
    };
    std::vector<MapCell> cells;
    for (int k = 0; k < GetCount(); ++k) cells.push_back({GetFirst(k), dx, GetSecond(k), dy, values[k]});

    TMyPlot& pane = plot.AddPane({0, 1000, 900, 0});
    pane.unit = std::string(" ");
    pane.SetupAxes({std::move(firstTitle), limits(first, dx)}, {std::move(secondTitle), limits(second, dy)});
    pane.SetCellValues(std::move(cells), colours).ToggleChartColouring();
    if (markedCell < 0) return;
    pane.SetXMarker(dx, GetFirst(markedCell));
    pane.SetYMarker(dy, GetSecond(markedCell));
}
