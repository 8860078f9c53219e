#pragma once

class distribution;
struct FissionPlotChoice;
struct RunMonitor;

// Cross section, mean excitation energy and barrier of the nucleus that fissions, for beam and target of the
// experiment. A run that is stopped leaves the first two 0.

// The projectile, in the middle of the target. Returns its fission cross section by excitation energy, mb/MeV.
distribution CalcCoulombFissionValues(FissionPlotChoice& values, RunMonitor* monitor = nullptr);
// The compound nucleus, averaged over the target. Returns the cross section of fusion, mb.
double CalcFusionFissionValues(FissionPlotChoice& values, RunMonitor* monitor = nullptr);
