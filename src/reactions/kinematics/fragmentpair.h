#pragma once

#include "plotdata/plot.h"

class Compound;
class ReactionCinematique;
struct RunMonitor;

// The two fragments C and D of a break-up or a two-body reaction: how hot they are, and what cooling does to them.
// Energies in MeV.

struct PairExcitation {
    double c = 0, d = 0;
};
// From the systematics of fission chosen in the options, as the yields of fission take it.
PairExcitation GetSystematicExcitation(const ReactionCinematique& reaction);

// Solves the reaction for these excitations, and finds the final fragments.
void ExciteFragments(ReactionCinematique& reaction, PairExcitation excitation);

// Total kinetic energy of the final fragments in the centre-of-mass frame; NoValue when the reaction is not possible.
double GetFinalKineticEnergy(const ReactionCinematique& reaction);

// What the recoil of its evaporated particles does to a fragment C that leaves at 90 degrees in the centre-of-mass
// frame; one standard deviation. With a target the reaction takes place in its middle.
struct EmissionBroadening {
    double energy_MeVu = 0, angle_mrad = 0;
};
EmissionBroadening GetEmissionBroadening(const ReactionCinematique& reaction, const Compound* target = nullptr);

// Kinetic energies, excitations and evaporated nucleons for every split of the nucleus that breaks up.
Plot MakeFissionTkePlot(const ReactionCinematique& reaction, RunMonitor& monitor);
