/*
 * Unpacks a stored colour number byte by byte, red from the lowest, so 0x0000FF gives {255, 0, 0},
 * and names fixed plot colours.
 */
#pragma once

#include "platform/options.h"

// Files keep a colour as one number, 0xBBGGRR.
constexpr Colour ColourFromNumber(long bgr) { return {int(bgr & 255), int(bgr >> 8 & 255), int(bgr >> 16 & 255)}; }

namespace PlotColour {
constexpr Colour Black{0, 0, 0}, White{255, 255, 255}, Grey{128, 128, 128}, LightGrey{192, 192, 192}, Red{255, 0, 0},
    Green{0, 255, 0}, Blue{0, 0, 255}, Yellow{255, 255, 0}, Magenta{255, 0, 255}, DarkGreen{32, 136, 32};
}
