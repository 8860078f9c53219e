#pragma once

#include "montecarlo/catcher/isolplot.h"
#include "plotdata/countingsource.h"
#include "plotdata/plot.h"

// A Monte Carlo run of the catcher utility, as its plot window gets it.

std::string FindCatcherObstacle(const o_isol_catcher& setup);    // why there can be no run; "" when there can

class CatcherSource : public PointSource {
public:
    explicit CatcherSource(const o_isol_catcher& setup) : run(setup) {}

    // The empty plot with the scheme of the set-up. From now on the points follow that scheme, in which thin layers
    // are drawn thicker.
    Plot MakePlot();

    bool Run(int rays, CountGrid& grid) override;
    void Restart() override;
    std::vector<RateLine> GetRates() const override;

    MonteCarloIsolPlot run;

private:
    bool DrawPoint(double& x, double& y) override { return run.TransportRay(x, y) >= 0; }
    RateLine GetEfficiencyLine() const override;
    double DrawScheme(TMyPlot& pane);    // returns the drawn end of the catcher, mm
};
