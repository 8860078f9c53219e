#pragma once

#include "nucdata/basspotential.h"
#include "nucdata/element.h"

class Compound;
class Cproj;

// A nucleus taking part in a fusion reaction, with its radii (fm).
class Participant : public Celement {
public:
    explicit Participant(const Celement& nucleus);

    double massExcess_MeV;
    double a13;                // A^(1/3)
    double r, r1;              // equivalent sharp radii
    double c, c1;              // half-density radii
    double r118;               // 1.18 A^(1/3) - 0.48
    double rCharge, ra;
};

// Fusion and grazing quantities of a projectile on a target nucleus. Energies in MeV, angles in degrees in the
// centre-of-mass frame, distances in fm, cross sections in mb.
class ReactionNew {
public:
    // The beam on one element of the production target.
    explicit ReactionNew(int ingredient);
    ReactionNew(const Celement& projectile, const Celement& target, double energy_MeVu, bool withFusion = true);

    void SetEnergy(double energy_MeVu);     // at least 0.0001
    void SetCMEnergy(double energy_MeV);
    void ComputeFusion();                   // fusion cross sections at the energy set
    void ComputeBarrier();                  // barrier at L = 0 and the critical angular momenta

    // Barrier of partial wave L, at the interaction radius or with its position searched.
    FusionBarrier BarrierForL(double l, bool searchRadius) const;
    double CentrifugalPotential(double r_fm, double l) const { return potential.Centrifugal(r_fm, l); }
    double NuclearPotential(double r_fm) const { return potential.Nuclear(r_fm); }
    double CoulombPotential(double r_fm) const { return potential.Coulomb(r_fm); }
    double TotalPotential(double r_fm, double l) const { return potential.Total(r_fm, l); }
    double OuterTurningPoint(double energy_MeV, double l) const;

    double BarrierTransmissionOfL(double l) const;        // T(L)
    double PartialWaveTransmission(double l) const;       // probability that wave L forms a compound nucleus
    double SymmetricSplitBarrier() const;                 // Coulomb barrier of two halves of the compound nucleus
    double GetMaxAngularMomentum() const;                 // grazing L, or that at the interaction radius if larger

    Participant projectile, target, compound;

    // Independent of the energy.
    double q_MeV;
    double sharpRadii, halfDensityRadii;                            // Rp + Rt, Cp + Ct
    double rInt, r0, rInt2, rBar, rCoulomb;
    double vc, vcBar, vcCoulomb;
    double rIntBass, barrierInteraction;
    double fissility, tkeFission1, tkeFission2;
    double reducedMass_u;
    double formationLimit;                                          // 1/(1 + exp((ZpZt - 1760)/45))

    // At the energy set.
    double energy_MeVu, eLab, eCm, excitation_MeV;
    double eta, waveNumber, a;                                      // Coulomb parameter, 1/fm, fm
    double quarterPointAngle, grazingAngle, diffractionAngle;
    double lGrazing, lInteraction;
    double csGrazing, csInteraction, csKox, csBassTotal;
    double grazingDistance, headOnHalfDistance;
    BassFusion fusion;
    double formationProbability = 1;                                // at L = 0

    // After ComputeBarrier.
    FusionBarrier barrier0;
    int lCritical = 0, lDirect = 0;
    double pocketEnergy_MeV = 0;                                    // of the last partial wave with a pocket

private:
    void ComputeStatic();
    FusionPotential potential;
    bool withFusion;
};

inline double GetMaxAngularMomentum(const ReactionNew& reaction) { return reaction.GetMaxAngularMomentum(); }
