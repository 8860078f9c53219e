#pragma once

#include "plotdata/countingsource.h"
#include "plotdata/plot.h"
#include "reactions/montecarlofissionplot.h"

// What a caller brings to the Monte Carlo plot of a fragment besides the reaction.
struct FragmentPlotRequest {
    std::string title = "TWO BODY reaction";    // the kind of reaction
    const Compound* target = nullptr;           // without one its thickness cannot be taken into account
    const distribution* perTheta = nullptr;     // dSigma/dTheta over 0 to 180 degrees; null: isotropic
    std::string fileName = {};                  // where that comes from
};

// The events of the plot. It keeps copies of all it is given.
class FragmentSource : public PointSource {
public:
    FragmentSource(const ReactionCinematique& reaction, const MonteCarloFissionSettings& settings,
                   const FragmentPlotRequest& request)
        : events(reaction, settings, reaction.beamEnergy, request.target, request.perTheta)
    {
    }
    MonteCarloFissionPlot events;

private:
    bool DrawPoint(double& x, double& y) override { return events.FillAngularPlot(x, y) >= 0; }
};

// Texts, axes and markers around the events; still without counts.
Plot MakeFragmentPlot(const ReactionCinematique& reaction, const MonteCarloFissionSettings& settings,
                      const FragmentPlotRequest& request, const MonteCarloFissionPlot& events);
