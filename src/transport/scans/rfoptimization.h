#pragma once

// Intensity and purity of the setting fragment behind an RF separator, scanned over the opening of its slits and, by
// the tuning mode of the block, over its phase shift or the centre of the slits.

#include "nucdata/element.h"
#include "numerics/minmaxtracker.h"
#include "platform/options.h"
#include "plotdata/plot.h"

class BLOCK_Kicker;
struct RunMonitor;

struct RFOptimization {
    enum Quantity { Intensity, Purity, Product, Combined, QuantityCount };
    struct Point {
        double first, width_mm;    // phase shift (deg) or slit centre (mm); full opening
        // pps, a fraction, and two figures of merit; NoValue where the fragment does not arrive
        double values[QuantityCount] = {NoValue, NoValue, NoValue, NoValue};
        double relativeRate = NoValue, relativePurity = NoValue;    // 1 at the best point; the rate on a log scale
    };

    ScanOptimizationSettings settings;
    Celement highest, lowest;                  // corners of the nuclei that count
    int tuningMode = 0, tuneOnPosition = 0;    // of the block during the scan
    double firstStep = 1, widthStep_mm = 1;
    std::vector<Point> points;                 // the opening runs fastest
    MinMaxTracker best[QuantityCount];         // of a stopped scan only intensity and purity
    bool stopped = false;

    bool HasResult() const { return best[Intensity].maxIndex >= 0; }
    std::string MakeLog() const;               // "" without a result
    Plot MakePlot(Quantity quantity) const;
};

// In the mode that finds the phase, the scan has the fragment tuned onto the centre of the slits, on the same flank.
int TuneOnSlitCentre(const BLOCK_Kicker& separator);

// Leaves the block as it was, and no calculated nuclei.
RFOptimization OptimizeRFSeparator(BLOCK_Kicker& separator, const ScanOptimizationSettings& settings,
                                   RunMonitor& monitor);
