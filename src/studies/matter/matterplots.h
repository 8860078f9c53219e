#pragma once

#include "plotdata/plot.h"

class Celement;
class Compound;

// One ion in one material against its energy, a curve for every method. Lengths are in micron when the thickness of the
// material is, otherwise in mg/cm2. Where a method has no value its curve has a gap.

Plot MakeRangePlot(const Celement& ion, const Compound& material);    // with range straggling and lateral range
Plot MakeStoppingPowerPlot(const Celement& ion, const Compound& material);
Plot MakeEquilibriumThicknessPlot(const Celement& ion, const Compound& material);
Plot MakeAngularStragglingPlot(const Celement& ion, const Compound& material);    // behind 1 mg/cm2
