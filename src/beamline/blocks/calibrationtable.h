#pragma once

#include <initializer_list>
#include <string>
#include <vector>

// The ".cal" file of a magnet, from the folder "calibrations": the fields that belong to its currents.
//
//     3 12                     columns and points
//     0.00  0.0012  0.0000     current (A), field read by the probe (T), field set (T); a comment may follow
//     ...
// Wien filters give their fields in G, quadrupoles that at the pole tip in kG.
class CalibrationTable {
public:
    static constexpr char Absent[] = "Calibration file is absent!";
    enum Column { Current = 0, FieldRead = 1, FieldSet = 2 };

    // Empty when all is well; otherwise what is wrong with the file and where, and the table is as it was. The
    // columns in which values will be searched must not fall; further ones may hold anything.
    std::string Read(const std::string& fileName, std::initializer_list<Column> searched = {});
    void Clear() { columns.clear(); }

    int GetColumns() const { return static_cast<int>(columns.size()); }
    int GetRows() const { return IsEmpty() ? 0 : static_cast<int>(columns[0].size()); }
    bool IsEmpty() const { return columns.empty(); }

    // The value of a column that belongs to x of another, whose values must rise: three-point interpolation inside,
    // straight lines at both ends and beyond. 0 without a table.
    double Lookup(Column from, Column to, double x) const;
    // For a magnet of either polarity: searches the magnitude and keeps the sign.
    double LookupSigned(Column from, Column to, double x) const;

private:
    std::vector<std::vector<double>> columns;
};
