#pragma once

#include "evaporation/excitednucleus.h"

// What a set of excited nuclei holds. Means are weighted with the cross sections, and 0 when these are.
struct InitialSetStatistics {
    InitialSetStatistics() = default;
    explicit InitialSetStatistics(const std::vector<ExcitedNucleus>& nuclei);

    int count = 0;
    double sum_mb = 0;
    int maxN = 0, maxZ = 0, minN = 200, minZ = 200;
    double meanExcitation_MeV = 0;    // of the middles of the windows
    double meanN = 0, meanZ = 0;
};
