#pragma once

// The six coordinates as dialogs show them. Matrices and beams keep the units they came in; only what is shown and what
// is typed is converted, so a look in cm changes no digit.

#include "beamline/optics/matrix.h"

#include <string>

class Dialog;

const char* CoordinateLabel(int coordinate);                      // "1.  X"
const char* CoordinateUnit(int coordinate, OpticsUnits units);    // "mm", "mrad", "%"

// Of a first-order matrix or a beam vector.
MATRIX InUnits(MATRIX matrix, OpticsUnits units);
// Puts the number of a cell, typed in these units, into one element.
void TakeTyped(const Dialog& dialog, int cell, OpticsUnits units, MATRIX& matrix, int row, int column = 0);

std::string BeamSizeText(double size);
