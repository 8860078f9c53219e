#pragma once

#include "nucdata/reglage.h"
#include "platform/options.h"
#include "studies/scans/scanchoices.h"
#include "studies/scans/scantable.h"

#include <array>

// Rate and purity of a fragment over the thicknesses of target and wedge, or of two wedges. A thicker wedge cleans the
// beam and costs rate; the figures of merit weigh one against the other.

class BLOCK_Wedge;
struct RunMonitor;

struct TargetWedgeScan {
    // Rates in pps, the purity a fraction. The product is that of the rate, 1 at its best and 0 at a tenth of it, and
    // of the purity over its best.
    enum Quantity { Intensity, Purity, Product, Combined, Total, QuantityCount };
    std::array<ScanGrid, QuantityCount> grids;    // over mg/cm2; a stopped scan has no figures of merit
    std::vector<double> wedgeAngles_mrad;         // of the first wedge, by cell
    std::string axisNames[2];
    std::string captions[3];
    bool stopped = false;

    bool HasResult() const { return grids[Intensity].extremes.maxIndex >= 0; }
    double GetRelativeRate(int cell) const;
    double GetRelativePurity(int cell) const;
    std::string MakeLog() const;                  // "" without figures of merit
    Plot MakePlot(Quantity quantity) const;
};

TargetWedgeScan ScanTargetAndWedge(const Creglage& fragment, const TWOptimizationSettings& settings,
                                   const OptimalTargetChoice& choice, RunMonitor& monitor);

BLOCK_Wedge* FindWedge(int index);    // among the enabled ones, from 0; null when there is none
// Limits of the thicknesses as shares of what the fragment gets through.
void ProposeThicknesses(TWOptimizationSettings& settings, const Creglage& fragment);
