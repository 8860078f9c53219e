#pragma once

#include "numerics/fit/meanstatistics.h"
#include "plotdata/plot.h"

// A spectrum, or any values X with weights Y, from a text file: its mean and width with their errors.

enum class MeanColumns { X_Y_dY = 0, X_dX_Y_dY };

class MeanData {
public:
    MeanData(std::string_view text, MeanColumns format);    // and calculates

    int GetRowCount() const { return static_cast<int>(rows.size()); }
    int GetColumnCount() const { return columns; }
    bool HasResults() const { return HasValue(results[MeanValue]); }
    double Get(MeanResult which) const { return results[which]; }
    void RunMonteCarlo();    // with new random numbers

    std::string FormatResults(const std::string& path) const;
    Plot MakePlot(const std::string& path) const;

private:
    std::vector<MeanRecord*> ListRows();

    std::vector<MeanRecord> rows;
    int columns = 0;
    double results[MeanResultCount];
};
