#pragma once

#include "nucdata/collision/basspotential.h"
#include "nucdata/element.h"

#include <vector>

// A nucleus taking part in a fusion reaction, with its radii (fm).
class Participant : public Celement {
public:
    explicit Participant(const Celement& nucleus);

    double massExcess_MeV;
    double a13;              // A^(1/3)
    double r, r1;            // equivalent sharp radius, by two formulas
    double c, c1;            // half-density radii from them
    double r118;             // 1.18 A^(1/3) - 0.48
    double rCharge;          // of the charge
    double ra;               // of the interaction barrier
};

// Fusion and grazing collisions of a projectile with a target nucleus. Energies in MeV, distances in fm, angles in
// degrees and in the centre-of-mass frame, cross sections in mb, angular momenta in hbar.
class ReactionNew {
public:
    // The beam on one element of the production target, its most frequent isotope.
    explicit ReactionNew(int ingredient);
    // withFusion false leaves out the slower quantities: fusion and barriers by angular momentum.
    ReactionNew(const Celement& projectile, const Celement& target, double energy_MeVu, bool withFusion = true);

    void SetEnergy(double energy_MeVu);     // at least 0.0001
    void SetCMEnergy(double energy_MeV);
    void ComputeFusion();                   // fusion cross sections at the energy set
    void ComputeBarrier();                  // barriers by angular momentum, with the potential of the options

    // Barrier of partial wave L: its height at the interaction radius, or with the position searched.
    FusionBarrier BarrierForL(double l, bool searchRadius) const;
    double CentrifugalPotential(double r, double l) const { return potential.Centrifugal(r, l); }
    double NuclearPotential(double r) const { return potential.Nuclear(r); }
    double CoulombPotential(double r) const { return potential.Coulomb(r); }
    double TotalPotential(double r, double l) const { return potential.Total(r, l); }
    double OuterTurningPoint(double energy_MeV, double l) const { return potential.OuterTurningPoint(energy_MeV, l); }

    double GetMeanTransmission(int l) const;            // T(L): chance to pass the barrier, over the spread of barriers
    double PartialWaveTransmission(double l) const;     // P_CN(L): chance that a compound nucleus forms then
    double GetPartialWaveArea(double l) const;          // mb
    double SymmetricSplitBarrier() const;               // Coulomb barrier of two halves of the compound nucleus
    double GetMaxAngularMomentum() const { return lGrazing > lInteraction ? lGrazing : lInteraction; }

    Participant projectile, target, compound;

    // Independent of the energy.
    double q;                                           // NoValue without a mass
    double sharpRadii, halfDensityRadii;                // Rp + Rt, Cp + Ct
    double rInt, r0, rInt2, rBar, rCoulomb, rIntBass;
    double vInt, vBar, vCoulomb;                        // Coulomb potential at rInt, rBar, rCoulomb
    double interactionBarrier;
    double fissility, tkeFission1, tkeFission2;
    double reducedMass_u;
    double formationLimit;                              // P_CN of a fast collision

    // At the energy set.
    double energy_MeVu = 0, eLab = 0, eCm = 0, excitation = 0;
    double eta = 0, waveNumber = 0, a = 0;              // Coulomb parameter, 1/fm, eta/k
    double headOnHalfDistance = 0;
    double quarterPointAngle = 0, grazingAngle = 0, diffractionAngle = 0;
    double lGrazing = 0, lInteraction = 0;
    double csGrazing = 0, csInteraction = 0, csKox = 0, csBassTotal = 0;
    double grazingDistance = 0;
    BassFusion fusion;                                  // capture
    double formationProbability = 1;                    // P_CN at L = 0, with the option for it

    // Barriers by angular momentum.
    FusionBarrier barrier;                              // at L = 0
    int lCritical = 0;                                  // the last wave that the potential can hold
    double pocketEnergy = 0;                            // of that wave
    int lDirect = 0;                                    // the first one that turns back outside the nuclei

private:
    double GetTransmission(double height_MeV) const;

    FusionPotential potential;
    mutable std::vector<double> barrierHeights;         // by L, as far as they were asked for
    bool withFusion;
};
