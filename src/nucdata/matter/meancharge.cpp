/*
 * Interpolates the mean charge linearly in the logarithms of charge and energy between two
 * neighbouring knots, asking the charge state model once for each knot and keeping the answer.
 */
#include "nucdata/matter/meancharge.h"

#include "nucdata/matter/chargestates.h"
#include "numerics/logknots.h"

#include <algorithm>
#include <cmath>

using Energies = LogKnots<3>;

double MeanCharge::GetLogAtKnot(int64_t knot)
{
    const auto [entry, isNew] = known.try_emplace(knot);
    // The floor of 1e-3 keeps the logarithm finite for a charge of 0.
    if (isNew)
        entry->second = std::log(std::max(CalcChargeStateDistribution(ion, Energies::At(knot), material, true), 1e-3));
    return entry->second;
}

double MeanCharge::At(double energy_MeVu)
{
    const double E = std::max(energy_MeVu, 1e-6);
    const int64_t knot = Energies::Below(E);
    const double low = Energies::At(knot), part = std::log(E / low) / std::log(Energies::At(knot + 1) / low);
    const double atLow = GetLogAtKnot(knot);
    return std::exp(atLow + part * (GetLogAtKnot(knot + 1) - atLow));
}
