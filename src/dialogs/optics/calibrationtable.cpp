#include "dialogs/optics/calibrationtable.h"

#include "numerics/numericutilities.h"
#include "platform/text.h"

#include <algorithm>
#include <fstream>

std::string CalibrationTable::Read(const std::string& file)
{
    Clear();
    std::ifstream in(file);
    if (!in) return "Calibration file is absent!";

    const std::string bad = "Bad format!";
    std::string line;
    int width = 0, points = 0;
    std::getline(in, line);
    ScanInt(points, ScanInt(width, line.c_str()));
    if (width < 2 || points < 2) return bad;

    std::vector<std::vector<double>> read(width);
    for (int point = 0; point < points; ++point) {
        if (!std::getline(in, line)) return bad;
        const char* next = line.c_str();
        for (std::vector<double>& column : read) {
            double value = 0;
            if (!next || !*SkipSeparators(next)) return bad;
            next = ScanDouble(value, next);
            column.push_back(value);
        }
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
    const int i = std::clamp(above, 1, count - 1);
    if (above <= 1 || above == count) return InterpolateLinear(X[i - 1], Y[i - 1], X[i], Y[i], x);
    return InterpolateQuadratic(X[i - 2], Y[i - 2], X[i - 1], Y[i - 1], X[i], Y[i], x);
}
