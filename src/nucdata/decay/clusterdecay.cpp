/*
 * Finds whether a cluster can leave a nucleus and how long that takes. The masses give Q, and Q
 * against the Coulomb barrier gives the class; only class 0 goes on to a width and a half-life.
 */
#include "nucdata/decay/clusterdecay.h"

#include "nucdata/collision/basspotential.h"
#include "platform/options.h"

#include <cmath>

DecayWidths CalcClusterDecayWidths(double A1, double Z1, double A2, double Z2, int Lmax, double r0_fm, double q_MeV)
{
    return (Options().clusterCode == 0 ? DecayHalfLifeModel1 : DecayHalfLifeModel2)(A1, Z1, A2, Z2, Lmax, r0_fm, q_MeV);
}

ClusterDecay CalcClusterDecay(const Celement& parent, const Celement& cluster, double excitation_MeV)
{
    ClusterDecay decay;
    const int Z = parent.GetZ() - cluster.GetZ(), N = parent.GetN() - cluster.GetN();
    if (Z < 1 || N < 1) return decay;
    const Celement& residue = decay.residue.emplace(Z, N);

    const double masses[] = {parent.GetMassExcess(), cluster.GetMassExcess(), residue.GetMassExcess()};
    // Stays 1, bound, when a mass is missing.
    decay.barrierClass = 1;
    if (!HasValue(masses[0]) || !HasValue(masses[1]) || !HasValue(masses[2])) return decay;
    decay.q_MeV = masses[0] - masses[1] - masses[2] + excitation_MeV;
    decay.overBarrier_MeV = decay.q_MeV - CoulombBarrierSimple(cluster, residue);
    // With a barrier of 50 MeV, a Q of -2 gives -1 + 1 + 1 = 1, a Q of 30 gives 0 and a Q of 60
    // gives -1.
    decay.barrierClass = -1 + (decay.q_MeV < 0) + (decay.overBarrier_MeV < 0);
    if (decay.barrierClass != 0) return decay;

    const double width_MeV = CalcClusterDecayWidths(cluster.GetA(), cluster.GetZ(), residue.GetA(), Z, 0,
                                                    Options().clusterRadius, decay.q_MeV)[0];
    if (width_MeV > 0) decay.logHalfLife = FiniteOrNoValue(std::log10(DecayWidthConstant) - std::log10(width_MeV));
    return decay;
}
