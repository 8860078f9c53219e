#pragma once

#include "plotdata/plot.h"

class BLOCK;
class BLOCK_Sol;

constexpr int SolenoidQuantityCount = 28;
std::string GetSolenoidQuantityName(int tuningParameter);    // "01. beam sigma: X"

// The quantity that tunes a solenoid, and the others of its group, behind a block and against the field. The solenoid
// must know its incoming beam; it keeps its field.
Plot MakeSolenoidPlot(BLOCK_Sol& block, double energy_MeVu, BLOCK& tuningBlock);
