#include "studies/fission/fissilevalues.h"

#include "evaporation/emexcitation.h"
#include "nucdata/collision/fusioncompound.h"
#include "nucdata/compound.h"
#include "nucdata/decay/fissionbarrier.h"
#include "nucdata/proj.h"
#include "nucdata/targetmaterial.h"
#include "numerics/distribution/distribution.h"
#include "plotdata/chains/plottype.h"
#include "reactions/fusion/targetslices.h"

#include <algorithm>

distribution CalcCoulombFissionValues(FissionPlotChoice& values, RunMonitor* monitor)
{
    distribution spectrum(2, 100, 20);
    RunEMExcitationFission(spectrum, GetMeanBeamEnergyInTarget(), 100, monitor);
    values.crossSection_mb = spectrum.Integral();
    values.meanExcitation_MeV = std::max(spectrum.GetMean(), 0.);
    values.barrier_MeV = FissionBarrierOf(Projectile());
    return spectrum;
}

double CalcFusionFissionValues(FissionPlotChoice& values, RunMonitor* monitor)
{
    FusionCompound().Set(Projectile(), TargetMaterial());
    const bool done = DecayCompoundOverTarget(monitor);
    values.crossSection_mb = done ? GetTargetDepthAverage(1) : 0;
    values.meanExcitation_MeV = done ? GetTargetDepthAverage(11) : 0;
    values.barrier_MeV = FissionBarrierOf(FusionCompound());
    return GetTargetDepthAverage(0);
}
