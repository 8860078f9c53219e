#pragma once

// The search for peaks in a spectrum. It finds those of every row; in two dimensions it then chains the peaks of
// neighbouring rows, and splits chains that have several maxima along y. Widths and areas are those of the smoothed
// spectrum above the cut at piklev.

#include "spectra/search/linepeaks.h"
#include "spectra/spectrum.h"

#include <functional>
#include <optional>

struct Peak2D {
    double amplitude = 0, area = 0;
    double xMean = 0, yMean = 0, sigmaX = 0, sigmaY = 0;
    std::vector<int> members;    // its line peaks, by their lines
    bool inUse = true;           // at the end: it is reported
};

struct ChannelRange {
    int first = 0, last = 0;
    int GetCount() const { return last - first + 1; }
};

struct PeakSearchResult {
    ChannelRange columns, rows;    // that were searched
    std::vector<LinePeak> linePeaks;    // their points and lines count from the corner of that window
    std::vector<Peak2D> chains;
    double level = 0;
    // Of all line peaks, or in two dimensions of all chains: the area, and the widths weighted by it.
    double totalArea = 0, meanSigmaX = 0, meanSigmaY = 0;

    bool AcceptLinePeak(const LinePeak& peak) const { return peak.area > level; }
};

struct SearchCounters {
    static constexpr int Wait = -1;
    int line = 0, linePeaks = 0, newPeaks = 0;
    int origin = Wait, separate = Wait, reported = Wait;    // two-dimensional peaks after each step
    bool perLine = true;                                    // the new peaks are those of the last line
};
using SearchWatcher = std::function<bool(double percent, const SearchCounters&)>;    // false: stop

// Nothing when it was stopped.
std::optional<PeakSearchResult> RunPeakSearch(
    const Spectrum& spectrum, const PeakSearchSettings& settings,
    const SearchWatcher& watch = [](double, const SearchCounters&) { return true; });

// The reported peaks as Gaussians, on the axes of the spectrum; empty outside the window.
Spectrum MakeModelSpectrum(const Spectrum& spectrum, const PeakSearchResult& result);
