/*
 * Writes a matrix as text and reads it back, with all checking on the reading side. MakeMatrixText
 * puts out a head line and then one line for each row. ReadMatrixText takes every number through
 * TakeNumber and hands the matrix over only when the last one has been read.
 */
#include "beamline/optics/matrixfile.h"

#include "platform/text.h"

#include <cmath>
#include <cstdlib>

std::string MakeMatrixText(const MATRIX& matrix)
{
    std::string text = Format("%d %d \n", matrix.GetRows(), int(matrix.GetUnitsFlag()));
    for (int i = 0; i < matrix.GetRows(); ++i) {
        for (int j = 0; j < matrix.GetColumns(); ++j) {
            const double value = matrix(i, j), size = std::abs(value);
            // Fixed notation keeps at least five significant digits from 0.01 up. Below that, and
            // from 100 on, the exponent form takes over, so 0.005 becomes 5.00000e-03.
            if (size == 0) text += "0.000000 ";
            else if (size >= 0.01 && size < 100) AppendFormat(text, "%.6f ", value);
            else AppendFormat(text, "%.5e ", value);
        }
        text += " \n";
    }
    return text;
}

// The next token, which must be one number and nothing else.
static bool TakeNumber(const char*& cursor, double& value)
{
    cursor = SkipSeparators(cursor);
    if (!cursor) return false;
    char* end = nullptr;
    value = std::strtod(cursor, &end);
    // Refuses text without a number, infinite or overflowing values, and a number with something
    // stuck to it such as "1.5abc", where no separator can be skipped.
    if (end == cursor || !std::isfinite(value) || SkipSeparators(end) == end) return false;
    cursor = end;
    return true;
}

std::string ReadMatrixText(std::string_view text, MatrixUse use, MATRIX& matrix)
{
    const char* const badFormat = "Bad format of matrix!";
    LineReader lines(text);
    lines.Next();
    const char* cursor = lines.line.c_str();
    double size = 0, flag = 0;
    if (!TakeNumber(cursor, size) || size < 2 || size > 6 || size != std::floor(size)) return "Wrong size of matrix!";
    if (use == MatrixUse::Optical && size != 6)
        return "This is not an Optical matrix! \nDimension of matrix is \nnot equal to 6.";
    // The flag means nothing to a matrix that is not optical, and without one the matrix is in mm.
    const bool inUnits = !SkipSeparators(cursor) || (TakeNumber(cursor, flag) && (flag == 0 || flag == 1));
    if (!inUnits && use == MatrixUse::Optical) return badFormat;

    const int n = int(size);
    // Filled apart from the caller's matrix, so that an early return leaves that one untouched.
    MATRIX read(n, n, flag == 1 ? OpticsUnits::Cm : OpticsUnits::Mm);
    for (int i = 0; i < n; ++i) {
        if (!lines.Next()) return badFormat;
        cursor = lines.line.c_str();
        for (int j = 0; j < n; ++j)
            if (!TakeNumber(cursor, read(i, j))) return badFormat;
    }
    matrix = read;
    return "";
}
