/*
 * Converts between the units a matrix is kept in and those on screen, and supplies the labels and
 * texts that go with them.
 */
#include "dialogs/optics/matrix/coordinates.h"

#include "platform/text.h"
#include "ui/dialog.h"

const char* CoordinateLabel(int coordinate)
{
    static const char* const labels[] = {"1.  X", "2.  T", "3.  Y", "4.  P", "5.  L", "6.  D"};
    return labels[coordinate];
}

const char* CoordinateUnit(int coordinate, OpticsUnits units)
{
    if (coordinate % 2 == 0) return units == OpticsUnits::Cm ? "cm" : "mm";
    return coordinate == 5 ? "%" : "mrad";
}

MATRIX InUnits(MATRIX matrix, OpticsUnits units)
{
    matrix.SetUnits(units);
    return matrix;
}

void TakeTyped(const Dialog& dialog, int cell, OpticsUnits units, MATRIX& matrix, int row, int column)
{
    if (!std::isfinite(dialog.Number(cell))) return;    // OK refuses the cell
    // A 1 in the same element, once converted, is the factor for this element: 5 typed in mm/mrad
    // for row 0, column 1 becomes 0.5 in a matrix in cm.
    MATRIX factor(matrix.GetRows(), matrix.GetColumns(), units);
    factor(row, column) = 1;
    matrix(row, column) = dialog.Number(cell) * InUnits(factor, matrix.GetUnitsFlag())(row, column);
}

std::string BeamSizeText(double size) { return NumberText(std::abs(size) < 10000 ? "%.3f" : "%.2e", size); }
