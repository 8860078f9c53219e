/*
 * Sets up axes from different kinds of limits and builds spectra on them, with zero counts or from
 * the bins of a plot. The functions that make an axis reduce its limits to the place of channel 0
 * and a step, from which the edges, the validity and the decimals are worked out.
 */
#include "spectra/spectrum.h"

#include "plotdata/contents/countgrid.h"

#include <algorithm>
#include <cmath>

const char* const ElementKindNames[4] = {"I*2", "I*4", "F*4", "D*8"};

SpectrumAxis SpectrumAxis::OfCentres(int count, double first, double last)
{
    return {count, first, count > 1 ? (last - first) / (count - 1) : 1, first, last};
}

SpectrumAxis SpectrumAxis::OfEdges(int count, double low, double high)
{
    const double step = (high - low) / count;
    return {count, low + step / 2, step, low, high, true};
}

SpectrumAxis SpectrumAxis::OfChannelNumbers(int count, double lowest, double highest)
{
    // Both limits are included, hence the + 1: 0 to 4095 in 1024 channels gives a step of 4. The
    // last place is then 4092, so max stays 4095.
    const double step = (highest - lowest + 1) / count;
    return {count, lowest, step, lowest, std::max(highest, lowest + (count - 1) * step)};
}

bool SpectrumAxis::IsValid() const
{
    const double reach = std::max(std::abs(GetLowEdge()), std::abs(GetHighEdge()));
    // A step this small against the places would be nearly lost in the precision of a double.
    return count > 0 && std::isfinite(first + step) && reach < 1e30 && step > 1e-30 && step > 1e-14 * reach;
}

int SpectrumAxis::GetExtraDecimals() const
{
    // The 1e-6 absorbs rounding in the logarithm: a step of 0.1 needs 1 decimal, 0.02 needs 2.
    return step < 1 ? std::min(static_cast<int>(std::ceil(-std::log10(step) - 1e-6)), 30) : 0;
}

Spectrum::Spectrum(SpectrumAxis xAxis) : dimension(1), x(std::move(xAxis)), counts(x.count), name("X")
{
    if (x.name.empty()) x.name = "X";
    y.name = "Events";
}

Spectrum::Spectrum(SpectrumAxis xAxis, SpectrumAxis yAxis)
    : dimension(2), x(std::move(xAxis)), y(std::move(yAxis)), counts(size_t(x.count) * y.count), name("X_Y")
{
    if (x.name.empty()) x.name = "X";
    if (y.name.empty()) y.name = "Y";
}

Spectrum::Spectrum(const CountGrid& grid)
    : Spectrum(SpectrumAxis::OfEdges(grid.GetColumns(), grid.GetXRange().low, grid.GetXRange().high),
               SpectrumAxis::OfEdges(grid.GetRows(), grid.GetYRange().low, grid.GetYRange().high))
{
    for (int row = 0; row < y.count; ++row)
        for (int column = 0; column < x.count; ++column) At(column, row) = grid.GetContent(column, row);
    if (grid.holds == CountGrid::Holds::Density) kind = ElementKind::Float;
    WidenKind();
}

// Never narrows, as it starts from the present kind. The enumerators are ordered so that max picks
// the wider: 70000 needs Long, 0.5 Float and 3e9 Double.
void Spectrum::WidenKind()
{
    for (double count : counts) {
        const ElementKind needed = count != std::trunc(count)       ? ElementKind::Float
                                   : std::abs(count) > 2147483647.0 ? ElementKind::Double
                                   : std::abs(count) > 32767        ? ElementKind::Long
                                                                    : ElementKind::Word;
        kind = std::max(kind, needed);
    }
}
