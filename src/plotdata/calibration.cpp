#include "plotdata/calibration.h"

void Calibration::SetDirect(double newSlope, double newOffset)
{
    direct = true;
    slope = newSlope == 0 ? 1e-20 : newSlope;
    offset = newOffset;
    inverseSlope = 1 / slope;
    inverseOffset = -offset * inverseSlope;
}

void Calibration::SetInverse(double newSlope, double newOffset)
{
    direct = false;
    inverseSlope = newSlope == 0 ? 1e-20 : newSlope;
    inverseOffset = newOffset;
    slope = 1 / inverseSlope;
    offset = -inverseOffset * slope;
}
