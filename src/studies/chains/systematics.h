#pragma once

#include "plotdata/chains/chainplot.h"

// Fragments are the rarer, the more energy it costs to make them: four measures of that energy.
enum class Systematics {
    Qgg = 0,    // Q value of projectile + target to the fragment and the rest
    Qg,         // mass excess of the projectile minus that of the fragment
    dBE,        // binding energy below that of the most bound isotope
    dBEsn       // the same with the separation energy of a neutron
};

Plot MakeSystematicsPlot(Systematics kind, const PlotTypeChoice& choice, const PlotTypeRange& range,
                         const OddEvenChoice& oddEven);

// Cross sections of fragmentation against that measure; dBE is drawn as dBEsn.
Plot MakeCrossSectionVsSystematicsPlot(Systematics kind, const PlotTypeChoice& choice, const PlotTypeRange& range,
                                       const OddEvenChoice& oddEven);
