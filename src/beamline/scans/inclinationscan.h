#pragma once

// The platform of a compensating dipole is inclined through its range, to find where an element of the map of the line
// vanishes or is smallest.

#include "plotdata/plot.h"

#include <array>
#include <optional>

class BLOCK;
class BLOCK_D6;

struct CompensatedElement {
    const char *name, *unit;
    int row, column;
};
// In the order of BLOCK_D6::paramToMinimize.
inline constexpr CompensatedElement CompensatedElements[8] = {
    {"X/X", "mm/mm", 0, 0}, {"X/T", "mm/mrad", 0, 1}, {"X/D", "mm/%", 0, 5}, {"T/D", "mrad/%", 1, 5},
    {"Y/Y", "mm/mm", 2, 2}, {"Y/P", "mm/mrad", 2, 3}, {"Y/D", "mm/%", 2, 5}, {"P/D", "mrad/%", 3, 5}};

struct InclinationScan {
    struct Element {
        std::vector<double> values;    // one for each angle
        double bestAngle_deg = 0, bestValue = 0;    // nearest to 0
    };
    std::vector<double> angles_deg;
    std::array<Element, 8> elements;
};

// Watches the map behind the match block; nothing without optics up to there. The dipole ends at its own inclination,
// with the matrix calculated for it.
std::optional<InclinationScan> ScanInclination(BLOCK_D6& dipole, const BLOCK& match);

Plot MakeInclinationPlot(const InclinationScan& scan, const BLOCK_D6& dipole, const BLOCK& match);
