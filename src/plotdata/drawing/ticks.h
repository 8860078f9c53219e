#pragma once

#include "plotdata/axes.h"

#include <string>
#include <vector>

struct Tick {
    double value;
    std::string text;     // "" for none
    bool major = true;    // long, with a grid line
};

// The ticks of the present view, ascending. At least two carry a number, with as many digits as tell them apart.
// An axis that counts nucleons has whole numbers only, as long as one is in view.
enum class Direction { Across, Up };
std::vector<Tick> MakeTicks(const PlotAxis& axis, Direction direction, bool wholeNumbers = false);

// By "%.<digits>g", with the fewest digits from these on that bring the text within the tolerance of the value.
std::string FormatWithin(double value, double tolerance, int digits);
