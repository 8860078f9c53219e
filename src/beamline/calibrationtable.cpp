#include "beamline/calibrationtable.h"

#include "beamline/numberlist.h"
#include "numerics/numericutilities.h"

#include <algorithm>

int CalibrationTable::Read(const std::string& fileName, std::string& error)
{
    NumberFile file;
    if (!file.Open(fileName)) {
        error = fileName + " cannot be opened";
        return -1;
    }
    const auto damaged = [&](const std::string& what) {
        error = file.Complain(what);
        return -2;
    };
    double size[2] = {};
    if (file.Next(size, 2) < 2 || size[0] < 2 || size[1] < 2 || size[0] > 100 || size[1] > 1e6)
        return damaged("the numbers of columns and rows are expected, both at least 2");

    const int width = int(size[0]), height = int(size[1]);
    std::vector<std::vector<double>> read(width);
    std::vector<double> row(width);
    for (int i = 0; i < height; ++i) {
        const int count = file.Next(row.data(), width);
        if (count < 0) return damaged(Format("the file ends after %d of %d rows", i, height));
        if (count < width) return damaged(Format("%d numbers in place of %d", count, width));
        for (int j = 0; j < width; ++j) read[j].push_back(row[j]);
    }
    columns = std::move(read);
    return 1;
}

double CalibrationTable::Lookup(int from, int to, double x) const
{
    if (std::max(from, to) >= GetColumnCount()) return 0;
    const std::vector<double>&X = columns[from], &Y = columns[to];
    const double sign = x < 0 ? -1 : 1, magnitude = std::abs(x);
    const int last = GetRowCount() - 1;
    const int above = int(std::lower_bound(X.begin(), X.end(), magnitude) - X.begin());
    if (above > last || above <= 1 || last < 2) {    // beyond the ends it goes on straight
        const int i = std::clamp(above, 1, last);
        return sign * InterpolateLinear(X[i - 1], Y[i - 1], X[i], Y[i], magnitude);
    }
    const int i = std::min(above - 1, last - 2);
    return sign * InterpolateQuadratic(X[i], Y[i], X[i + 1], Y[i + 1], X[i + 2], Y[i + 2], magnitude);
}
