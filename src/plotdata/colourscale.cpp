/*
 * Works out the thresholds of a colour scale, finds the one a value reaches, and turns its index
 * into a colour or a grey. FindLevel needs its levels in ascending order.
 */
#include "plotdata/colourscale.h"

#include <algorithm>

std::vector<double> ColourScale::GetLevels(int count) const
{
    std::vector<double> levels;
    for (int i = 0; i < count; ++i)
        levels.push_back(IsLog() ? logBase * std::pow(10., i * (decadeStep + 1e-6)) : linearBase + i * linearStep);
    return levels;
}

Colour ColourScale::GetColour(int level) const
{
    static constexpr long colours[LevelCount] = {0x8F3F4F, 0xFF0000, 0xE0D8B0, 0xD0CF00, 0xD0FF7F, 0x8FBF8F,
                                                 0x208820, 0x30CF9F, 0x2FFFAF, 0x00FFFF, 0x00D7FF, 0x00A7FF,
                                                 0x008FFF, 0x4060FF, 0x6F00FF, 0xBF00FF, 0xFF1FFF};
    static constexpr int greys[LevelCount] = {0xF0, 0xEB, 0xDC, 0xCD, 0xBE, 0xB5, 0xAC, 0xA3, 0x9A,
                                              0x91, 0x88, 0x80, 0x77, 0x64, 0x50, 0x30, 0x00};
    // Levels outside the table take its end entries, so the -1 of FindLevel gets the lowest
    // colour.
    level = std::clamp(level, 0, LevelCount - 1);
    return colour ? ColourFromNumber(colours[level]) : Colour{greys[level], greys[level], greys[level]};
}

void ColourScale::Shift(int steps)
{
    // Two steps up with a decadeStep of 0.5 multiply logBase by 10; the limits keep it positive
    // and finite.
    if (IsLog()) logBase = std::clamp(logBase * std::pow(10., steps * decadeStep), 1e-305, 1e305);
    else linearBase += steps * linearStep;
}

int FindLevel(const std::vector<double>& levels, double value)
{
    // The negated comparison in the loop is also true for a NaN, which therefore ends at -1.
    int level = static_cast<int>(levels.size()) - 1;
    while (level >= 0 && !(levels[level] <= value)) --level;
    return level;
}
