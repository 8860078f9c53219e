#pragma once

#include "nucdata/element.h"

#include <string>

class Compound;

// What follows from the masses of a nucleus and its neighbours (MeV). NoValue stands for everything that a missing
// mass, a neighbour outside the chart or the wrong parity makes unknown, in values and in errors.

namespace Property {
enum : int {
    S1n, S2n, S1p, S2p, QAlpha, QBetaMinus, QBetaPlus,       // separation and decay energies
    HalfLife,                                                // s, of the database
    MassExcess, BindingEnergy, BindingPerNucleon,
    Sd, S3He, St,
    LowestThreshold,                                         // of particle emission or fission
    NeutronStaggering, NeutronStaggeringOdd, NeutronStaggeringEven, NeutronStaggeringMean, NeutronStaggeringDifference,
    ProtonStaggering, ProtonStaggeringOdd, ProtonStaggeringEven, ProtonStaggeringMean, ProtonStaggeringDifference,
    StaggeringDifferenceSum,
    NeutronPairingGap, ProtonPairingGap, DeuteronPairingGap, NeutronPairingGapFromMasses,
    Count
};
}

// source: where the masses come from (mass.h). With useDatabase and a table as source, only nuclei that the table
// really holds have a value, and the first eleven properties are those of the nuclide database.
double GetNuclearProperty(const Celement& nucleus, int property, double* error = nullptr, int source = 0,
                          bool useDatabase = false);

// How a nucleus decays, as far as energies tell. mode: 0 stable, 1 and 2 one- and two-neutron unbound, 3, 4 and 7 above
// the barrier for one proton, two protons, an alpha particle; 5 and 6 proton emitters below it; 8 alpha, 9 beta-,
// 10 beta+ and their combinations 809, 810, 910 and 80910. Energies that did not matter are NoValue.
struct DecayData {
    int mode = 0;
    double S1p, S2p, S1pBarrier, S2pBarrier;         // the barrier added
    double QAlpha, QAlphaBarrier;                    // the barrier taken off
    double S1n, S2n, QBetaMinus, QBetaPlus;

    std::string GetText() const;                     // "stable", "1n  unbound", "Decays: Alpha, Beta+"
};
DecayData GetDecayMode(const Celement& nucleus);
bool IsParticleUnbound(const Celement& nucleus, int* mode = nullptr);

// Projectile, with the main element of the target when asked for, to the nucleus and what remains.
double GetReactionQValue(const Celement& nucleus, double* error = nullptr, bool withTarget = true,
                         bool neutronPairing = false, bool protonPairing = false);
double GetFragmentQValue(const Celement& nucleus);
double GetBeamMassDifference(const Celement& nucleus, double* error = nullptr, bool neutronPairing = false,
                             bool protonPairing = false);
double NeutronPairingEnergy(const Celement& nucleus);
double ProtonPairingEnergy(const Celement& nucleus);

// Distance from the most bound isotope of the element; mode 1 adds S1n and asks only up to that isotope.
double GetPropertyBelowMaximum(const Celement& nucleus, double* error = nullptr, int mode = 0);
