/*
 * Parses a calibration file into columns of numbers and interpolates between any two of them. Read
 * builds the columns aside and replaces the table once the last row has passed, so a damaged file
 * changes nothing. Lookup relies on what Read enforced: at least two rows, and no falling values
 * in the columns named as searched.
 */
#include "beamline/blocks/calibrationtable.h"

#include "beamline/numberlist.h"
#include "numerics/numericutilities.h"

#include <algorithm>

std::string CalibrationTable::Read(const std::string& fileName, std::initializer_list<Column> searched)
{
    NumberFile file;
    if (!file.Open(fileName)) return Absent;
    const auto damaged = [&](const std::string& what) { return "Bad format!\n" + file.Complain(what); };
    double size[2] = {};
    if (file.Next(size, 2) < 2 || !(size[0] >= 2 && size[0] <= 100 && size[1] >= 2 && size[1] <= 1e6))
        return damaged("the numbers of columns and rows are expected, both at least 2");

    const int width = static_cast<int>(size[0]), height = static_cast<int>(size[1]);
    int filled = width;    // words from the first row on are remarks, no columns
    int needed = 2;        // columns that have to hold numbers
    for (const Column column : searched) needed = std::clamp(column + 1, needed, width);
    std::vector<std::vector<double>> read;
    for (int i = 0; i < height; ++i) {
        std::vector<double> row(width, NoValue);
        const int count = file.Next(row.data(), width);
        if (count < 0) return damaged(Format("the file ends after %d of %d rows", i, height));
        // The first row fixes how many columns the table gets: with 5 announced and 3 numbers
        // followed by words, filled is 3.
        if (i == 0 && count >= 2) {
            read.resize(filled = count);
            needed = std::min(needed, filled);
        }
        if (count < needed || file.CountWords() < width)
            return damaged(Format("%d numbers in place of %d", count, width));
        for (const Column column : searched)
            if (i > 0 && column < filled && row[column] < read[column].back())
                return damaged(Format("the values of column %d have to rise", column + 1));
        for (int j = 0; j < filled; ++j) read[j].push_back(row[j]);
    }
    columns = std::move(read);
    return {};
}

double CalibrationTable::Lookup(Column from, Column to, double x) const
{
    if (std::max(from, to) >= GetColumns()) return 0;
    const std::vector<double>&X = columns[from], &Y = columns[to];
    const int count = static_cast<int>(X.size());
    const int above = static_cast<int>(std::upper_bound(X.begin(), X.end(), x) - X.begin());
    // With currents 0, 10, 20, 30, x = 15 gives above = 2 and a parabola through the first three
    // points. x = 5 gives 1 and x = 30 gives 4, so a straight line serves; the parabola thus never
    // reaches below index 0.
    const int i = std::clamp(above, 1, count - 1);
    if (above <= 1 || above == count) return InterpolateLinear(X[i - 1], Y[i - 1], X[i], Y[i], x);
    return InterpolateQuadratic(X[i - 2], Y[i - 2], X[i - 1], Y[i - 1], X[i], Y[i], x);
}

double CalibrationTable::LookupSigned(Column from, Column to, double x) const
{
    const double value = x < 0 ? -Lookup(from, to, -x) : Lookup(from, to, x);
    return value == 0 ? 0 : value;    // never "-0"
}
