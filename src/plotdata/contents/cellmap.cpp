/*
 * Prepares the cells of a map and the colours they get. The constructor drops unusable cells and
 * fits both colour scales to the rest. Once the axis kinds are set, FindNucleus turns a cell's
 * place into a nucleus, and SetClasses relies on that. SwapAxes exchanges the axis kinds along
 * with places and sizes, so the lookup still works afterwards.
 */
#include "plotdata/contents/cellmap.h"

#include "nucdata/tables/isotopemap.h"
#include "nucdata/tables/nuclideaxes.h"
#include "platform/files.h"
#include "platform/novalue.h"
#include "platform/text.h"

#include <algorithm>

std::vector<color35_class> ReadChartClasses(const std::string& path)
{
    const std::string text = ReadTextFile(path).value_or("");
    std::vector<color35_class> classes;
    for (LineReader lines(text); lines.Next();)
        if (lines.line.find('"') != std::string::npos) {
            // The default until a colour is read below: greys rise by 16 and start again at black
            // after 16 entries.
            const int grey = 16 * classes.size() % 256;
            classes.push_back({"", {grey, grey, grey}});
        }
    LineReader lines(text);
    for (color35_class& entry : classes) {
        lines.Next();
        const size_t first = lines.line.find('"');
        // Lines are read in step with the entries, so the first one without a quote ends the
        // reading; the entries left keep an empty name and their grey.
        if (first == std::string::npos) break;
        const size_t second = lines.line.find('"', first + 1);
        if (second == std::string::npos) continue;
        entry.name = lines.line.substr(first + 1, second - first - 1);
        const char* number = SkipSeparators(lines.line.c_str() + second + 1);
        entry.colour = ColourFromNumber(number ? ReadInteger(number).value_or(0) : 0);
    }
    return classes;
}

CellMap::CellMap(std::vector<MapCell> given, Scale scale) : cells(std::move(given))
{
    std::erase_if(cells, [](const MapCell& cell) {
        return !HasValue(FiniteOrNoValue(cell.value)) ||
               !std::isfinite(cell.x + cell.y + cell.halfWidth + cell.halfHeight);
    });
    ValueRange values;
    for (MapCell& cell : cells) {
        if (cell.label.size() > 18) cell.label.clear();
        if (scale == Scale::Linear || cell.value > 0) values.Include(cell.value);
    }
    auto [smallest, largest] = values.IsEmpty() ? ValueRange{0, 0} : values;
    colours.scale = smallest > 0.99 && largest < 25 ? Scale::Linear : scale;
    // Too small to change ordinary values, the offset gives a map of nothing but zeros a positive
    // step.
    colours.linearBase = smallest - 1e-25;
    colours.linearStep = (largest - colours.linearBase) / ColourScale::LevelCount;
    smallest = std::max(smallest, 1e-100);
    largest = std::max(largest, 1e-99);
    // Limits the logarithmic scale to 51 decades when there are values below 1: with a largest of
    // 1e10, smallest becomes at least 1e-41.
    if (smallest < 1) smallest = std::max(smallest, largest * 1e-51);
    colours.logBase = smallest * 5 / 6;
    // Sixteen steps join 17 levels: values from 1 to 1e8 give 0.5 decades a step, and the base at
    // 5/6 lets the largest reach the top level.
    colours.decadeStep = std::max(0.1, (std::log10(largest) - std::log10(smallest)) / 16);
}

bool CellMap::FindNucleus(const MapCell& cell, Celement& nucleus) const
{
    if (xAxisKind < 0 || yAxisKind < 0 || std::abs(cell.x) > 1e4 || std::abs(cell.y) > 1e4) return false;
    const int code = NuclideCodeFromAxes(xAxisKind, yAxisKind, std::lround(cell.x), std::lround(cell.y));
    // A code is 1000 Z + N, so 20028 splits into Z = 20 and N = 28.
    if (code <= 0 || code / 1000 > MaxZ || code % 1000 > MaxN) return false;
    nucleus = Celement(code / 1000, code % 1000, -1, false);
    return true;
}

void CellMap::BuildNuclideCells(int xKind, int yKind)
{
    SetNuclideAxes(xKind, yKind);
    knownNuclei.clear();
    for (int Z = 1; Z <= MaxZ; ++Z)
        for (int N = 0; N <= MaxN; ++N) {
            const int code = GetIsotopeCodeZN(Z, N);
            if (code <= 0 || code == IsotopeCode::Unbound) continue;
            int x = 0, y = 0;
            AxisValuesFromZN(Z, N, xKind, yKind, true, x, y);
            const double half = code == IsotopeCode::Unknown ? 0.4 : 0.5;
            knownNuclei.push_back({double(x), half, double(y), half, 0});
        }
}

void CellMap::SetClasses(std::vector<color35_class> list)
{
    byClass = true;
    classes = std::move(list);
    cellClasses.clear();
    Celement nucleus;
    // One entry for each cell in the same order, so cells must not be reordered or removed without
    // doing the same here.
    for (const MapCell& cell : cells) cellClasses.push_back(FindNucleus(cell, nucleus) ? GetMapCode(nucleus) - 1 : -1);
    colours.scale = Scale::Linear;
    colours.linearBase = -1e50;
    colours.logBase = 1e-50;
}

int CellMap::AddRegion(double x, double y, double radius)
{
    if (regions.size() >= 5) regions.pop_back();
    regions.push_back({x, y, radius});
    return static_cast<int>(regions.size());
}

void CellMap::SwapAxes()
{
    for (auto* list : {&cells, &knownNuclei})
        for (MapCell& cell : *list) {
            std::swap(cell.x, cell.y);
            std::swap(cell.halfWidth, cell.halfHeight);
        }
    for (MapRegion& region : regions) std::swap(region.x, region.y);
    std::swap(xAxisKind, yAxisKind);
}
