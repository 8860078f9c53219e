#pragma once

#include "numerics/minmaxtracker.h"
#include "plotdata/plot.h"

#include <string>
#include <vector>

// The results of scans. A point that was not calculated holds NoValue.

class distribution;

// Several quantities against one parameter.
struct ScanTable {
    ScanTable() = default;
    ScanTable(std::vector<double> x, int quantities);
    int GetCount() const { return static_cast<int>(x.size()); }
    double GetMax(int quantity) const;                  // 0 without a positive value
    int FindBest(int quantity) const;                   // the point with the highest value
    int Insert(double at);                              // a point without values, in ascending order; returns its index
    Curve MakeCurve(int quantity, std::string legend) const;

    // For evenly spaced points.
    double FindOptimum(int quantity) const;             // between the points; NoValue without a positive value
    void Smooth(int quantity, bool logarithms);

    std::vector<double> x;
    std::vector<std::vector<double>> y;                 // by quantity

private:
    distribution Sample(int quantity) const;
};

inline constexpr CurveStyle ScanCurveStyle{Legend::Box, true, CurveMethod::TwoPoints, true};

// From these fractions of the smallest positive and of the largest value of the curves.
ValueRange GetRateRange(const std::vector<Curve>& curves, double below, double above);

struct GridAxis {
    double low = 0, high = 0;
    int points = 1;
    double GetStep() const;    // 1 where the limits are the same
    double At(int i) const { return low + i * GetStep(); }
    // Limits as typed become a range: in order, not the same for several points, the same for one.
    void Repair();
};

// One quantity over two parameters, with its extremes. The second parameter runs fastest in the index of a cell.
struct ScanGrid {
    ScanGrid(GridAxis first = {}, GridAxis second = {});
    int GetCount() const { return static_cast<int>(values.size()); }
    double GetFirst(int cell) const { return first.At(cell / second.points); }
    double GetSecond(int cell) const { return second.At(cell % second.points); }
    void Set(int cell, double value);

    // A map with bands across the cell given.
    void AddPane(Plot& plot, std::string firstTitle, std::string secondTitle, Scale colours, int markedCell,
                 double lowestLimit = -1e50) const;

    GridAxis first, second;
    std::vector<double> values;
    MinMaxTracker extremes;
};
