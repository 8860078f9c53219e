#pragma once

#include "nucdata/decay/decaymodels.h"
#include "platform/novalue.h"

#include <optional>

// Emission of a light nucleus, such as 14C from radium, without orbital angular momentum.
struct ClusterDecay {
    std::optional<Celement> residue;                     // none when the cluster leaves no proton or no neutron
    double q_MeV = NoValue, overBarrier_MeV = NoValue;   // Q, and Q minus the Coulomb barrier
    int barrierClass = -1;                               // 1: bound, 0: below the barrier, -1: above it
    double logHalfLife = NoValue;                        // lg(T/s), where there is a width
};

// With code and radius of the options.
ClusterDecay CalcClusterDecay(const Celement& parent, const Celement& cluster, double excitation_MeV = 0);

DecayWidths CalcClusterDecayWidths(double A1, double Z1, double A2, double Z2, int Lmax, double r0_fm, double q_MeV);
