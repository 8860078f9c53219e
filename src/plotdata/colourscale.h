#pragma once

#include "plotdata/axes.h"
#include "plotdata/colour.h"

#include <vector>

// Which colour a value gets in a map: levels in equal steps or in equal ratios.
struct ColourScale {
    static constexpr int LevelCount = 17;

    Scale scale = Scale::Log;
    double logBase = 1, decadeStep = 1;       // lowest level, and decades from one level to the next
    double linearBase = 1, linearStep = 1;
    bool colour = true;                       // false: greys

    bool IsLog() const { return scale == Scale::Log; }
    double GetZMin() const { return IsLog() ? logBase : linearBase; }
    std::vector<double> GetLevels(int count = LevelCount) const;    // the least value of each colour
    Colour GetColour(int level) const;

    void ToggleLog() { scale = IsLog() ? Scale::Linear : Scale::Log; }
    void Shift(int steps);    // all levels up, or down
};

// The highest level that the value reaches; -1 for none.
int FindLevel(const std::vector<double>& levels, double value);
