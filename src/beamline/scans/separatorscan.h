#pragma once

// Where an RF separator puts the setting fragment. The block stays as it is.

#include "plotdata/plot.h"

class BLOCK_Kicker;
struct RFArrival;

// By BLOCK_Kicker::tuningMode, and by its tuneOnPosition.
inline constexpr const char* SeparatorTuningNames[2] = {"find the POSITION value using the phase shift",
                                                        "find the PHASE SHIFT using the position value"};
inline constexpr const char* SeparatorPositionNames[6] = {"0 (+/-)", "0 (-/+)",        "Minimum",
                                                          "Maximum", "manually (+/-)", "manually (-/+)"};

double CalcSeparatorDispersion(const BLOCK_Kicker& separator, const RFArrival& arrival);    // mm/%
double CalcLargestKick(BLOCK_Kicker& separator, const RFArrival& arrival);                  // mm, of any phase

// Positions against the phase shift: of slow, fast and oblique ions, and of the neighbouring isotopes.
Plot MakeSeparatorPlot(BLOCK_Kicker& separator, const RFArrival& arrival);
