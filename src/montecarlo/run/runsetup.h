#pragma once

#include "montecarlo/run/transmissionrun.h"

// From what the user has chosen to a run and its plot.

enum class IsotopeSource { OneFragment = 0, Calculated = 1, List = 2, InputRays = 3 };

struct MonteCarloRequest {
    TransPlot_component x, y;
    IsotopeSource source = IsotopeSource::OneFragment;
    Creglage fragment = {};    // with the mechanism: the one chosen by hand
    int mechanism = 0;
    bool writesRayFile = false;
};

// The nuclei of the program's isotope list; without one, those of the previous area.
std::vector<Ccalc> GetListedNuclei();

// False when the request cannot be run; the user was told why.
bool CheckSettings(User& user, const MonteCarloRequest& request);

// With all its records prepared. Null when that failed, and the user was told.
std::unique_ptr<TransmissionRun> MakeTransmissionRun(User& user, const MonteCarloRequest& request);

// The empty plot of a run: texts, and axes that hold its first few rays.
Plot MakeTransmissionPlot(const MonteCarloRequest& request, TransmissionRun& run);
