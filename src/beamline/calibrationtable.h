#pragma once

#include <string>
#include <vector>

// The calibration file of an optical block: rows of current (A), measured field and, where given, set field, from a file
// of the folder "calibrations".
class CalibrationTable {
public:
    enum Column { Current = 0, FieldRead = 1, FieldSet = 2 };

    // 1; -1 the file cannot be opened, -2 it is damaged. Then the table is as it was, and the error tells the line.
    int Read(const std::string& fileName, std::string& error);
    void Clear() { columns.clear(); }

    bool HasData() const { return !columns.empty(); }
    int GetColumnCount() const { return int(columns.size()); }
    int GetRowCount() const { return HasData() ? int(columns[0].size()) : 0; }
    const std::vector<double>& GetColumn(int i) const { return columns[i]; }

    // The value of one column where another one, which has to ascend, is x. The table holds for both signs.
    double Lookup(int from, int to, double x) const;    // 0 without a table

private:
    std::vector<std::vector<double>> columns;
};
