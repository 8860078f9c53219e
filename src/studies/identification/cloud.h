#pragma once

// The Monte Carlo picture of an identification plot: events drawn by the rates at the plot block, each from the momenta
// of its nucleus there and blurred by the detectors. Once it is prepared it needs nothing of the set-up.

#include "numerics/distribution/montecarloplot.h"
#include "plotdata/countingsource.h"
#include "studies/identification/identificationplot.h"

class IdentificationCloud : public PointSource {
public:
    // The pane of ellipses becomes that of the cloud, with its limits and a grid without cells. Null, and the pane is
    // as it was, when the user stopped it. The contents must be current.
    static std::unique_ptr<IdentificationCloud> Prepare(const IdentifiedNuclei& contents, TMyPlot& pane,
                                                        RunMonitor& monitor);

    bool Run(int rays, CountGrid& grid) override;    // by the rate that the peaks of the grid show
    int DrawEvent(double& x, double& y);             // its nucleus; -1 for none

private:
    explicit IdentificationCloud(MonteCarloPlot events) : events(std::move(events)) {}
    bool DrawPoint(double& x, double& y) override { return planeInUse && DrawEvent(x, y) >= 0; }
    RateLine GetEfficiencyLine() const override;

    MonteCarloPlot events;
    RfFolding folding;
    double beamPerEvent[3] = {};    // for all ions, those with a gamma ray of their isomer, those with any
    int shownPlane = 0;
    bool planeInUse = true;
};
