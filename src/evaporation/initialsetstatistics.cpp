#include "evaporation/initialsetstatistics.h"

#include <algorithm>

InitialSetStatistics::InitialSetStatistics(const std::vector<ExcitedNucleus>& nuclei)
{
    for (const ExcitedNucleus& nucleus : nuclei) {
        ++count;
        sum_mb += nucleus.crossSection_mb;
        meanExcitation_MeV += nucleus.crossSection_mb * (nucleus.lower_MeV + nucleus.upper_MeV) / 2;
        meanN += nucleus.crossSection_mb * nucleus.N;
        meanZ += nucleus.crossSection_mb * nucleus.Z;
        maxN = std::max(maxN, nucleus.N);
        maxZ = std::max(maxZ, nucleus.Z);
        minN = count == 1 ? nucleus.N : std::min(minN, nucleus.N);
        minZ = std::min(minZ, nucleus.Z);
    }
    if (sum_mb > 0)
        for (double* mean : {&meanExcitation_MeV, &meanN, &meanZ}) *mean /= sum_mb;
}
