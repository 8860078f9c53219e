#pragma once

#include <string>

// Rate and transmission of every known nucleus of a rectangle, each as the setting fragment of its own experiment.

struct AreaHooks;
struct RunMonitor;

struct BatchSettings {
    int Z1 = 0, N1 = 0, Z2 = 0, N2 = 0;    // opposite corners; Z1 is 0 before the first use
    bool optimumTarget = false;
    bool chargeSearch = false;
    bool tune = true;
    bool transmit = true;
};

struct BatchRun {
    std::string table;    // comma-separated, a line for each nucleus that was done
    bool stopped = false;
};

BatchRun RunBatch(const BatchSettings& settings, RunMonitor& monitor, const AreaHooks& hooks);
