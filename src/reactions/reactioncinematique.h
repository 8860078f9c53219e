#pragma once

#include <array>
#include <memory>
#include <vector>

#include "nucdata/element.h"

class Compound;
class RunMonitor;

// Relativistic kinematics of a two-body reaction B(A,C)D, or of a break-up A -> C + D. Angles in degrees; energies in
// MeV per mass unit, those of neutron beams and photons in MeV. Angles of the centre-of-mass frame are those of C.

// One partner on its way: a nucleus with excitation and kinetic energy.
class RelativElement : public Celement {
public:
    RelativElement();
    RelativElement(const Celement& nucleus, double excitation_MeV, double kinetic_MeV = 0) { Set(nucleus, excitation_MeV, kinetic_MeV); }

    void Set(const Celement& nucleus, double excitation_MeV, double kinetic_MeV);
    void SetKineticEnergy(double energy_MeV);            // total; negative counts as 0
    void SetEnergyPerNucleon(double energy_MeVu);        // of a photon: its energy in MeV
    void SetExcitationEnergy(double excitation_MeV);     // negative counts as 0; a photon has none
    double GetExcitationEnergy() const { return excitation_MeV; }
    double GetRestEnergy() const { return rest_MeV; }
    double GetKineticEnergy() const { return kinetic_MeV; }
    double GetEnergyPerNucleon() const;                  // of a photon: its energy in MeV
    double GetMomentum() const;                          // MeV/c
    double GetBeta() const;

private:
    double rest_MeV = 0, excitation_MeV = 0, kinetic_MeV = 0;
};

// What a partner becomes after it has cooled down by evaporation.
struct FinalFragment {
    Celement nucleus;
    double share = 1;                  // of all decays
    double evaporatedNucleons = 0;     // mean number
};

class ReactionCinematique {
public:
    ReactionCinematique(double beamEnergy, const Celement& a, double excitationA, const Celement& b, double excitationB,
                        const Celement& c, double excitationC, const Celement& d, double excitationD, bool breakup);
    // The beam on the first element of a target.
    ReactionCinematique(double beamEnergy, const Celement& a, double excitationA, const Compound& target,
                        double excitationB, const Celement& c, double excitationC, const Celement& d, double excitationD,
                        bool breakup);

    // False below threshold.
    bool Solve(double beamEnergy);
    // Energies and laboratory angles of both products when C leaves at this centre-of-mass angle.
    void SolveAtAngle(double thetaCm);

    double ComputeExcessEnergy();    // Q value with all excitations (MeV)
    double GetQValue() const { return q_MeV; }
    double GetCompoundZ() const;
    double GetCompoundN() const;
    double GetCompoundA() const { return GetCompoundZ() + GetCompoundN(); }
    double GetCompoundExcitation() const;    // MeV; NoValue without an entry in the mass tables

    // Cools product 0 (C) or 1 (D) down.
    void EvaporateProduct(RunMonitor* monitor, int product);
    const FinalFragment& GetFinalFragment(int product) const { return *finals[product]; }

    RelativElement a, b, c, d;       // c and d as they move in the laboratory
    RelativElement cmC, cmD;         // the same in the centre-of-mass frame
    bool breakup;
    double beamEnergy = 0;
    double eCm_MeV = 0;              // kinetic energy available in the centre-of-mass frame
    double angleC = 0, angleD = 0;   // laboratory angles at the last SolveAtAngle
    double maxAngleC = 0, maxAngleD = 0;            // largest laboratory angles
    double cmAngleOfMaxC = 0, cmAngleOfMaxD = 0;    // and where they occur
    bool possible = false;

protected:
    double q_MeV = 0;
    double betaCm = 0, gammaCm = 1, pCm_MeVc = 0;
    std::array<std::shared_ptr<FinalFragment>, 2> finals;
};

// The same with curves over the centre-of-mass angle, and with cross sections.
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

    // Particle 0 is C, 1 is D.
    double LabAngleAt(double thetaCm, int particle) const;
    // Centre-of-mass angle at which the particle has this laboratory angle, searched from 0 up or from 180 down; 0 when
    // it never has.
    double ConvertAngle(double thetaLab, int particle, bool fromBehind) const;
    double EnergyValueAt(double thetaCm, int particle) const;
    double SolidAngleRatio(double thetaCm, int particle) const;    // dOmega_CM/dOmega_lab

    // Counts per second between two centre-of-mass angles. Cross section in mb/sr; 0: Rutherford scattering.
    double CountRateBetween(double theta1, double theta2, double dPhi, double crossSection) const;

    // Over the centre-of-mass angle from 0 to 180 degrees, in equal steps.
    std::vector<double> labAngleC, labAngleD, labEnergyC, labEnergyD;

    bool mott = false;        // Mott scattering instead of Rutherford's
    double beamSpin = 0;      // for the interference of identical nuclei
    double targetDensity = 1e-27;
    double beamIntensity = 1;
};

// Rutherford or Mott cross section in the centre-of-mass frame (mb/sr).
double RutherfordCrossSectionAt(const ReactionCinematiqueDistribution& reaction, double thetaCm);
bool IsIdenticalPair(const ReactionCinematiqueDistribution& reaction);
