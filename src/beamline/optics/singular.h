#pragma once

class MATRIX;

// Whether the determinant is 0 within the rounding of the elements. Its size says nothing about that: it changes with
// the units of the rows and columns, and the answer does not.
bool IsSingular(const MATRIX& matrix);
