#include "beamline/optics/singular.h"

#include "beamline/optics/matrix.h"

#include <cmath>

bool IsSingular(const MATRIX& matrix)
{
    if (matrix.Determinant() == 0) return true;
    // A relative error e of the element (i, j) changes the determinant by the fraction e m(i, j) inverse(j, i).
    const MATRIX inverse = matrix.Inverse();
    double sensitivity = 0;
    for (int i = 0; i < matrix.GetRows(); ++i)
        for (int j = 0; j < matrix.GetColumns(); ++j) sensitivity += std::abs(matrix(i, j) * inverse(j, i));
    return !(sensitivity < 1e13);
}
