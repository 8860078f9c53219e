/*
 * Keeps a grid of even bins and picks the levels it is coloured by. Reset sets the ranges and the
 * bins per unit that Add needs to find a bin, and empties the grid. GetLevels takes the levels
 * from the colour scale, or for events from the largest count. FitColourScale sets that scale from
 * the contents at the time of the call, so later events do not move it.
 */
#include "plotdata/contents/countgrid.h"

#include <algorithm>

std::string ClassLegendMode29::MakeTitle() const
{
    const auto text = [](const SubclassLegendMode29& line) { return "( " + line.name + " [" + line.unit + "] ) "; };
    std::string title = (mode == PerBoth ? "dd" : "d") + text(deposit);
    if (mode != PerY) title += "/ d" + text(x);
    if (mode != PerX) title += "/ d" + text(y);
    return title;
}

void CountGrid::Reset(int columnCount, ValueRange x, int rowCount, ValueRange y)
{
    const auto ascending = [](ValueRange range) {
        if (range.IsEmpty() || !std::isfinite(range.high - range.low)) return ValueRange{0, 1};
        if (range.low > range.high) std::swap(range.low, range.high);
        // A range of no width would make the bins per unit infinite, so 5 to 5 becomes 5 to 6.
        if (range.low == range.high) range.high += std::max(1., 1e-3 * std::abs(range.high));
        return range;
    };
    columns = std::max(columnCount, 0);
    rows = std::max(rowCount, 0);
    xRange = ascending(x);
    yRange = ascending(y);
    columnsPerX = std::max(columns, 1) / (xRange.high - xRange.low);
    rowsPerY = std::max(rows, 1) / (yRange.high - yRange.low);
    bins.assign(size_t(columns) * rows, 0);
    rays = 0;
}

std::vector<double> CountGrid::GetLevels() const
{
    constexpr int count = SpectrumLevels;
    if (holds == Holds::Density) return colours.GetLevels();
    if (holds == Holds::Spectrum) return colours.GetLevels(count);
    double largest = 0;
    for (double bin : bins) largest = std::max(largest, bin);
    largest = std::max(factor * largest, 500.);
    std::vector<double> levels;
    // With a largest of 500 the levels begin 1, 2, 3, 4 and end at 500; subtracting 1e-4 keeps
    // rounding errors from lifting a whole power to the next number.
    for (int i = 0; i < count; ++i) levels.push_back(std::ceil(std::pow(largest, i / (count - 1.)) - 1e-4));
    return levels;
}

void CountGrid::FitColourScale()
{
    ValueRange contents;
    for (double bin : bins)
        if (bin > 0) contents.Include(factor * bin);
    if (contents.IsEmpty()) contents = {1e-5, 1};
    const double smallest = std::max(contents.low * 0.9999, 1e-10);
    // Keeps largest above smallest, so that both steps stay positive when all contents are equal.
    const double largest = std::max(smallest * 1.0002, contents.high * 0.9999);
    colours.logBase = smallest;
    colours.decadeStep = std::log10(largest / smallest) / 16;
    colours.linearBase = std::min(std::max(smallest * 0.9999, 1e-10), largest * 0.0001);
    colours.linearStep = (largest - smallest) / 16;
}

void CountGrid::SwapAxes()
{
    std::vector<double> turned(bins.size());
    // At still needs the old counts, so the bins are turned before columns and rows are exchanged.
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column) turned[size_t(column) * rows + row] = At(column, row);
    bins = std::move(turned);
    std::swap(columns, rows);
    std::swap(xRange, yRange);
    std::swap(columnsPerX, rowsPerY);
    swapped = !swapped;
    for (GridLabel& label : labels) std::swap(label.x, label.y);
    if (peaks) peaks->SwapAxes();
    if (legend) std::swap(legend->x, legend->y);
}
