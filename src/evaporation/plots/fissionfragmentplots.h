#pragma once

#include "plotdata/plot.h"

#include <optional>

struct RunMonitor;

// What the fission model predicts for the projectile at several energies above its barrier. Nothing when stopped.

// The weight of each energy: 1 mb, or the cross section per MeV of electromagnetic excitation followed by fission.
enum class FissionNormalization { OneMillibarn = 0, Electromagnetic = 1 };

// Summary: yields by neutrons before and after evaporation, by protons and by mass. Partial: the isotones before and
// after corrections and evaporation, the isotopes and the isobars of the setting fragment.
enum class FragmentPlotMode { Summary = 0, Partial = 1 };
std::optional<Plot> PlotFissionFragmentCS(FragmentPlotMode mode, FissionNormalization normalization,
                                          RunMonitor& monitor);

// Against the excitation energy. Show mode 0: so many isotopes around the setting fragment (0: all of its element);
// 1: the setting fragment with and without odd-even corrections and evaporation.
std::optional<Plot> PlotFissionExcitationFunctions(int showMode, int isotopes, FissionNormalization normalization,
                                                   RunMonitor& monitor);

// The potential of the split with and without shells, of the compound nucleus in fusion and else of the projectile.
Plot PlotFissionPotentialEnergy();
