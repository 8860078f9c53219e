#pragma once

#include "nucdata/reglage.h"
#include "plotdata/colourscale.h"

#include <optional>
#include <string>
#include <vector>

// A two-dimensional Gaussian: a fragment in an identification plot, or a peak found in a spectrum.
struct MapPeak {
    double x = 0, sigmaX = 0, y = 0, sigmaY = 0;
    double value = 0;                                     // the one shown: a rate (pps) or an area
    std::string name = {}, label = {};                    // in the plot, with markup; in tables
    double rate = 0, isomerRate = 0, combinedRate = 0;    // pps
    std::optional<Creglage> fragment = {};
    int mechanism = 0;                                    // that made the fragment
    bool enabled = true;
    int count = 0;                                        // of a peak found: its entries and its height
    double amplitude = 0;

    bool HasPlace() const;
};

enum class PeakValue { Rate = 0, IsomerRate = 1, CombinedRate = 2 };

class PeakMap {
public:
    PeakMap() = default;
    // The colour levels begin at the smallest value, and not below the threshold.
    PeakMap(std::vector<MapPeak> peaks, double threshold);

    void SelectPeakValue(PeakValue which);
    bool IsShown(const MapPeak& peak) const;    // enabled, placed, and on the colour scale
    // Rings are painted in this order: the strongest is on top, however many entries a nucleus has.
    struct Ring {
        const MapPeak* peak;
        int sigmas;
        double value;    // that its colour stands for
    };
    std::vector<Ring> ListRings() const;
    int FindPeak(double x, double y) const;    // the one on top there; -1 for none

    void ToggleColour() { colours.colour = !colours.colour; }
    void ToggleLogScale(PlotAxes&) {}
    void SwapAxes();

    std::vector<MapPeak> peaks;
    ColourScale colours;
    double threshold = 1e-20;
    PeakValue shownValue = PeakValue::Rate;
    int rings = 1;                 // at 1, 2 ... 4 sigmas
    bool filled = true;
    bool smooth = false;           // a map of the intensity in place of rings
    bool identification = true;    // names at the peaks
    bool found = false;            // in a spectrum: values are counts, not rates
    bool hasIsomers = false;       // the window offers the rates in coincidence with gammas
    std::string fileName;          // of the list that found peaks are saved in
    bool modified = false;         // since then
};
