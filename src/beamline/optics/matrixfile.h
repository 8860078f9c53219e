#pragma once

// Matrix files ".mat": a line with the size and the unit flag (0 mm, 1 cm), then a line for each row.

#include "beamline/optics/matrix.h"

#include <string>
#include <string_view>

enum class MatrixUse { Any, Optical };    // 2 x 2 to 6 x 6; 6 x 6 in mm or cm

std::string MakeMatrixText(const MATRIX& matrix);

// Returns "" or what is wrong with the text; the matrix then stays as it was.
std::string ReadMatrixText(std::string_view text, MatrixUse use, MATRIX& matrix);
