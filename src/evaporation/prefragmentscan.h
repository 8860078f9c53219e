#pragma once

#include "nucdata/element.h"

#include <vector>

struct RunMonitor;

// Where does a fragment of the beam come from? Every prefragment between it and the projectile evaporates in a run of
// its own.
struct PrefragmentScan {
    struct Source {
        int Z, N;
        double crossSection_mb = 0;    // of the fragment, by way of this prefragment
    };
    std::vector<Source> sources;       // all of the rectangle, the projectile first; empty when there is no prefragment
    double sum_mb = 0;
    double meanLostZ = -1, meanLostN = -1;    // evaporated on the way; -1 when nothing leads to the fragment
    bool stopped = false;                     // the sources that were not reached are 0

    std::vector<Source> GetRanking() const;   // those that contribute, the largest first
};

PrefragmentScan ScanPrefragments(const Celement& fragment, RunMonitor* monitor = nullptr);
