#pragma once

// Peaks along one line: a row of a spectrum, or the profile of a two-dimensional peak along y.

#include "spectra/search/searchsettings.h"

#include <span>
#include <vector>

// All values are those of the smoothed line, within the part of the peak above the cut at piklev.
struct LinePeak {
    double amplitude = 0, centroid = 0, sigma = 0, background = 0, area = 0, xOfMaximum = 0;
    int first = 0, last = 0;    // its points, from one turn of the slope to the next
    int line = 0;
};

// Of the points first to last. A single point has the width given.
LinePeak LineStatistics(std::span<const double> x, std::span<const double> values, int first, int last,
                        double sigmaOfPoint);

class LineSearch {
public:
    enum class Along { X, Y };
    LineSearch(const PeakSearchSettings& settings, Along along, double binWidth);

    // Adds the peaks of a line, the one at its maximum first. The abscissae ascend.
    void FindLinePeaks(std::span<const double> x, std::span<const double> values, int line,
                       std::vector<LinePeak>& peaks);

private:
    enum class Until { Maximum, Turn, TurnOrCut };
    void SmoothLine(std::span<const double> values);
    void ComputeSlopeIndicator();
    int Scan(int k, int direction, Until until) const;
    int ScanLeft(int k, Until until) const { return Scan(k, -1, until); }
    int ScanRight(int k, Until until) const { return Scan(k, 1, until); }
    void AddLinePeak(int k, int line, std::vector<LinePeak>& peaks);

    const PeakSearchSettings& settings;
    double binWidth, halfWindow;
    bool subtract;

    std::span<const double> x;
    int length = 0;
    std::vector<double> kernel, smooth;
    std::vector<double> slope;    // -1 to 1; a peak lies where it turns from positive to negative
    double cut = 0;               // below it the present peak ends
    int lo = 0, hi = 0;           // the points searched so far
};
