#pragma once

#include "plotdata/plot.h"

class User;

// What facilities of three kinds could deliver, from the lists in "bin/rates" of the program. Each list says in its first
// lines how it was calculated, and the plots show them. Nothing comes back when a file is missing; the user is told.

enum class Facility { ZARL = 0, VEDO, ISOL };
enum class FacilityMap { Rates, Beams };    // coloured by the rate, or by the primary beam that gives it

std::optional<Plot> MakeFacilityRatesPlot(Facility facility, FacilityMap map, User& user);

struct BeamTime {
    double days = 1;
    int events = 1;    // needed to call a nucleus seen
};

// Half-lives over the chart, with the unknown nuclei that VEDO would see in this time in a colour of their own.
std::optional<Plot> MakeReachableIsotopesPlot(const BeamTime& time, User& user);
