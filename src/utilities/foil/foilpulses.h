#pragma once

#include "utilities/foil/foilmodel.h"

struct RunMonitor;

// Temperature and thickness of a foil in time, pulse by pulse: it heats up, cools by radiation and sublimates.

// The moments that are looked at. A period has four phases: heating, the rest of the pulse, cooling, the rest of the
// pause. A beam that is never off has one period of the first two.
struct PulseSchedule {
    int steps[4] = {};
    double duration_s[4] = {};
    int totalSteps = 0;
    double range_s = 0;    // 0: the pulses have no length, and there is nothing to simulate

    double GetPeriod() const { return duration_s[0] + duration_s[1] + duration_s[2] + duration_s[3]; }
};
PulseSchedule BuildPulseSchedule(const FoilResults& results, int plotMode);

struct FoilHistory {
    Curve temperature{"Temperature (K)"}, power{"Power Lost (% to t=0)"},
        thickness{""};                       // mg/cm2; 10001 points at most
    ValueRange temperatures, thicknesses;    // of all steps
    double start_s = 0, stop_s = 0;
    double lifetime_s = -1;                  // until half of the foil is left; -1: longer than the simulation
};
// Nothing when it is stopped or has no schedule.
std::optional<FoilHistory> SimulateFoil(const FoilSetup& setup, const FoilResults& results, RunMonitor& monitor);
