#pragma once

#include "nucdata/collision/fusioncompound.h"
#include "plotdata/chains/plottype.h"

#include <string>
#include <vector>

struct RunMonitor;

// Fusion against the energy of the collision, and what becomes of the compound nucleus. Cross sections in mb.

// Between an energy on one of the five axes and that in the centre of mass (MeV).
double EnergyToCM(const C_fusion_compound& compound, double energy, FusionEnergyAxis axis);
double EnergyFromCM(const C_fusion_compound& compound, double eCm_MeV, FusionEnergyAxis axis);

struct ExcitationPoint {
    double energy = 0;    // on the chosen axis
    double beam_MeVu = 0;
    double classical = 0, quantum = 0;    // capture over a sharp and through a parabolic barrier
    double compound = 0;                  // capture times the probability to form a compound nucleus
    double totalBass = 0, totalKox = 0;
    double product = 0, fission = 0, breakup = 0;    // NoValue from where the user stopped the run
};

struct ExcitationFunction {
    Celement product;    // the nucleus that was calculated: the one asked for, but not beyond the compound nucleus
    std::vector<ExcitationPoint> points;    // by energy; closer around the peak of the product
    int intervals = 0;                      // that were asked for
    bool stopped = false;
};

// Over the energies of the choice, in so many intervals. The product is an evaporation residue or, with fissionFragment,
// a fragment of the compound nucleus.
ExcitationFunction CalcExcitationFunction(const C_fusion_compound& compound, const Celement& product,
                                          bool fissionFragment, const FusionPlotChoice& choice, int intervals,
                                          RunMonitor* monitor = nullptr);

// The text of a ".kexf" file: beam energies in MeV/u and the cross sections of the product. It has a line for each end of
// an interval that was asked for, at the energies between which straight lines follow the function best.
std::string FormatExcitationFunction(const ExcitationFunction& function, const Compound& target,
                                     const C_fusion_compound& compound, const FusionPlotChoice& choice);
