#pragma once

#include "platform/novalue.h"
#include "plotdata/chains/plottype.h"

#include <span>

class FissionCS;

// Kinetic energies, excitation energies and emitted particles of fission fragments, for means weighted by their yields.

struct FragmentMean {
    double value = NoValue;    // MeV, or a number of particles; NoValue where the fragment is not made
    double yield_mb = 0;
};

// Items 1 and 5 to 7 belong to a fragment before it evaporates, the others to a final one.
bool IsOfExcitedFragment(FissionItem item);

// Of one fragment, or together with its partner, averaged over the nuclei that fission.
FragmentMean CalcFragmentMean(std::span<FissionCS* const> sources, const Celement& fragment, FissionItem item,
                              bool bothFragments);

// Fission makes nuclei that nobody has seen yet.
bool IsKnownOrFissionProduct(const Celement& nucleus, std::span<FissionCS* const> sources);
