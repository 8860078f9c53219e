#pragma once

#include <memory>

#include "nucdata/element.h"
#include "numerics/distribution/distribution.h"

class Compound;
struct RunMonitor;

// Relativistic kinematics of a two-body reaction B(A,C)D, or of a break-up A -> C + D. Angles in degrees; energies in
// MeV per mass unit, those of photons and of neutron beams in MeV. Angles in the centre-of-mass frame are those of C: D
// leaves on the opposite side.

// One partner on its way: a nucleus with excitation and kinetic energy.
class RelativElement : public Celement {
public:
    RelativElement() { Set(Celement(), 0, 0); }
    RelativElement(const Celement& nucleus, double excitation_MeV, double kinetic_MeV = 0)
    {
        Set(nucleus, excitation_MeV, kinetic_MeV);
    }

    void Set(const Celement& nucleus, double excitation_MeV, double kinetic_MeV);
    void SetKinetic(double total_MeV) { kinetic_MeV = total_MeV > 0 ? total_MeV : 0; }
    // Negative counts as 0; a photon has none. The kinematics has to be solved again.
    void SetExcitationEnergy(double excitation_MeV);
    void UseMassNumber();    // as its mass, without excitation

    double GetExcitationEnergy() const { return excitation_MeV; }
    double GetRestEnergy() const { return rest_MeV; }              // with the excitation
    double GetKineticEnergy() const { return kinetic_MeV; }        // of the whole nucleus
    double GetEnergyPerNucleon() const { return mass_u > 0 ? kinetic_MeV / mass_u : kinetic_MeV; }
    double GetMass() const { return mass_u; }                      // fully stripped
    double GetMomentum() const;                                    // MeV/c

private:
    double mass_u = 0, rest_MeV = 0, excitation_MeV = 0, kinetic_MeV = 0;
};

// What a product becomes when it has cooled down by evaporation.
struct FinalFragment {
    Celement nucleus;
    double share = 1;                 // of all decays of the product
    double evaporatedNucleons = 0;    // mean number
};

class ReactionCinematique {
public:
    ReactionCinematique(double beamEnergy, const Celement& a, double excitationA, const Celement& b, double excitationB,
                        const Celement& c, double excitationC, const Celement& d, double excitationD, bool breakup);
    // On the main element of a material.
    ReactionCinematique(double beamEnergy, const Celement& a, double excitationA, const Compound& target,
                        double excitationB, const Celement& c, double excitationC, const Celement& d, double excitationD,
                        bool breakup);
    virtual ~ReactionCinematique() = default;

    // False below the threshold; products then stand still.
    bool Solve(double beamEnergy);
    // Energies and laboratory angles of both products when C leaves at this centre-of-mass angle.
    void SolveAtAngle(double thetaCm);
    bool IsPossible() const { return possible; }

    double ComputeExcessEnergy();    // Q value with all excitations (MeV); known after construction
    double GetQValue() const { return q_MeV; }
    bool HasMasses() const;          // the tables know all partners; otherwise no result means anything
    void AssumeZeroQ();              // goes on without them: mass numbers, no excitations

    // Of the centre-of-mass frame.
    double GetFrameBeta() const { return betaCm; }
    double GetFrameGamma() const { return gammaCm; }

    // The nucleus in between.
    double GetCompoundZ() const { return a.GetZ() + (breakup ? 0 : b.GetZ()); }
    double GetCompoundN() const { return a.GetN() + (breakup ? 0 : b.GetN()); }
    double GetCompoundA() const { return GetCompoundZ() + GetCompoundN(); }
    double GetCompoundExcitation() const;    // MeV; NoValue without a mass

    // Cools product 0 (C) or 1 (D) down to its most frequent residue.
    void EvaporateProduct(RunMonitor* monitor, int product);
    const FinalFragment& GetFinalFragment(int product) const { return finals[product]; }

    // Laboratory angle and energy (per mass unit) of a product, 0 for C and 1 for D.
    double LabAngle(double thetaCm, int product) const;
    double LabEnergy(double thetaCm, int product) const;
    // Centre-of-mass angle at which the product has this laboratory angle: the smallest one, or from behind the
    // largest; 0 when there is none.
    double ConvertAngle(double thetaLab, int product, bool fromBehind) const;
    double SolidAngleRatio(double thetaCm, int product) const;    // dOmega_CM/dOmega_lab

    RelativElement a, b, c, d;        // c and d as they move in the laboratory after SolveAtAngle
    RelativElement cmC, cmD;          // as they move in the centre-of-mass frame
    double angleC = 0, angleD = 0;    // laboratory angles after SolveAtAngle
    double beamEnergy = 0;
    double eCm_MeV = 0;               // kinetic energy that the centre-of-mass frame offers
    double maxAngle[2] = {};          // largest laboratory angles of C and D
    double cmAngleOfMax[2] = {};      // and where they occur
    bool breakup;

protected:
    struct Motion {
        double angle_deg, kinetic_MeV;
    };
    Motion Boost(double ownCos, double ownSin, int product) const;

    bool possible = false;
    double q_MeV = 0;
    double betaCm = 0, gammaCm = 1, pCm_MeVc = 0;
    double slowness[2] = {1, 1};      // velocity of the frame over that of the product in it
    FinalFragment finals[2];
};

// The same with curves over the centre-of-mass angle, cross sections and counting rates.
class ReactionCinematiqueDistribution : public ReactionCinematique {
public:
    ReactionCinematiqueDistribution(double beamEnergy, const Celement& a, const Celement& b, const Celement& c,
                                    const Celement& d, double excitationA, double excitationB, double excitationC,
                                    double excitationD, bool breakup);
    ReactionCinematiqueDistribution(double beamEnergy, const Celement& a, const Compound& target, const Celement& c,
                                    const Celement& d, double excitationA, double excitationB, double excitationC,
                                    double excitationD, bool breakup);

    void Fill(double beamEnergy);

    void SetTargetDensity(double atomsPerMb) { targetDensity = atomsPerMb; }
    void SetBeamIntensity(double intensity_pps) { beamIntensity = intensity_pps; }

    // Product 0 is C, 1 is D. A negative centre-of-mass angle gives a negative laboratory angle.
    double LabAngleAt(double thetaCm, int product) const;
    double EnergyValueAt(double thetaCm, int product) const { return LabEnergy(thetaCm, product); }

    // Counts per second between two centre-of-mass angles, in a wedge dPhi wide. Cross section in mb/sr; 0: that of
    // Rutherford scattering, NoValue at an angle of 0.
    double CountRateBetween(double theta1, double theta2, double dPhi, double crossSection) const;

    // Over the centre-of-mass angle from 0 to 180 degrees.
    distribution fragAngl, resAngl;    // laboratory angles of C and D
    distribution fragEner, resEner;    // their energies

    bool mott = false;                 // scattering of point-like spins and of identical nuclei
    double beamSpin;
    double targetDensity = 1e-27;      // atoms per millibarn
    double beamIntensity = 1;          // particles per second
};

// Elastic cross section in the centre-of-mass frame (mb/sr): Rutherford's, and Mott's where the switch of the record is on.
double RutherfordCrossSection(const ReactionCinematique& reaction, double thetaCm);
double RutherfordCrossSectionAt(const ReactionCinematiqueDistribution& reaction, double thetaCm);
bool IsIdenticalPair(const ReactionCinematiqueDistribution& reaction);
