#pragma once

#include "platform/options.h"

// How a line of a nuclide cell is written.
struct TextStyle {
    int width = 0, height = 0;            // against the automatic size, -3 to 6
    int italic = 0, bold = 0, underline = 0;
    int show = 1;                         // 0 always, 1 when it fits, 2 never
    int colour = 0;                       // 0 black, 1 white, 2 and 3 the same with a halo, 4 palette, 5 black or white
    int shift = 0;                        // upwards, -3 to 6
};

// Texts in the cells of two-dimensional plots.
struct IdentTextOptions {
    TextStyle labelStyle, valueStyle;     // mass and element; the value
    int showDimension = 1;
    int halfLifeUnits = 1;                // 0 seconds, 1 the fitting unit
    int secondAs = 0;                     // 0 "sec", 1 "s"
    Colour borderColour;
    int cellBorders = 0, grids = 1;
    int projectileLines = 1;
};
