#pragma once

#include "plotdata/axes.h"

class BLOCK;

// For an axis that shows a quantity of this detector (null for the total energy); nothing when it is no material block.
std::optional<AxisCalibration> GetAxisCalibration(const BLOCK* detector, AxisCalibration::Of quantity);

bool IsInSetup(const AxisCalibration& calibration);    // its detector is still in the line

// Gives the detector the calibration, if it is; the document is then modified.
void StoreAxisCalibration(const AxisCalibration& edited);
