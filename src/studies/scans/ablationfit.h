#pragma once

#include "platform/options.h"
#include "studies/scans/scantable.h"

#include <array>

// Which excitation energy per abraded nucleon, and which width of it, bring the abrasion-ablation model closest to the
// user's cross sections? The model is run at every point of a grid.

struct RunMonitor;

// The nuclei that are compared. "Local" measures take those on one chain alone.
struct AblationFitNuclei {
    int chainKind = 0;    // Axis::Z to Axis::Nminus2Z
    int chainValue = 0;
    int lowestZ = 1;
};

struct AblationFit {
    enum Measure { Chi2Local, LogDifLocal, Chi2Total, LogDifTotal, Combined, MeasureCount };
    std::array<ScanGrid, MeasureCount> grids;    // weighted, over mean and width in MeV; the smallest is the best
    std::string log;                             // a line for each point at which something could be compared
    std::string captions[3];
    bool stopped = false;

    std::string MakeStatistics() const;
    Plot MakePlot(Measure measure) const;
};

// The first condition of the fit that does not hold: 1 fragmentation, 2 by abrasion-ablation, 3 two user cross
// sections, 4 which are in use. 0 when all hold.
int FindAblationFitObstacle();

AblationFit FitAblation(const AAFitSettings& settings, const AblationFitNuclei& nuclei, RunMonitor& monitor);

// The last model run of fragmentation against the user's cross sections.
chi2_box ComputeAAFitMeasures(const AblationFitNuclei& nuclei);
