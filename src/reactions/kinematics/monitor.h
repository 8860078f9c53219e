#pragma once

// Two monitor detectors at a target, one for each product of a reaction: where they have to stand, and what they count.
// Angles in degrees, energies in MeV/u (of photons, and of neutron beams, in MeV), cross sections in mb/sr.
// Wherever there are two of a kind, the first belongs to C and the second to D.

#include "reactions/kinematics/kinematicsplot.h"
#include "reactions/kinematics/partners.h"
#include "reactions/reactioncinematique.h"

enum class BeamParticle { HeavyIon = 0, Neutron = 1, Gamma = 2 };

struct MonitorGeometry {    // a rectangle that faces the target; its width lies in the plane of the reaction
    double height_cm = 2, width_cm = 1, distance_cm = 100;
};

// The choices of the kinematics calculator.
struct MonitorSettings {
    enum Angle { CmC, CmD, LabC, LabD };
    std::array<double, 4> angles = {50, 130, 5, 5};
    int angleMode = CmC;        // this one is given
    int searchDirection = 0;    // of the two centre-of-mass angles of a laboratory angle: 0 the smaller, 1 the larger
    MonitorGeometry detectors[2];
    BeamParticle particle = BeamParticle::HeavyIon;
    int plotEnergy = 1;         // 0 after the reaction, 1 at the entrance of the detectors
    ReactionPlace place = ReactionPlace::Entrance;
    double neutralEnergy_MeV = 10, neutralIntensity_pps = 1e10;    // of a beam of neutrons or photons
};
MonitorSettings& LastMonitorSettings();    // what the next calculator starts with

struct MonitorInput {
    ReactionPartners partners;
    Compound target;    // B is its first element
    double ionEnergy_MeVu = 0, ionIntensity_pps = 0;
    MonitorSettings settings;
    double crossSection = 100;    // centre of mass; unless ions are scattered
    bool mott = false;
    double spin = 0;              // of identical nuclei

    bool IsIonBeam() const { return settings.particle == BeamParticle::HeavyIon; }
    bool IsRutherford() const { return IsIonBeam() && partners.kind == ReactionKind::Scattering; }
    double GetBeamEnergy() const { return IsIonBeam() ? ionEnergy_MeVu : settings.neutralEnergy_MeV; }
};

// What one detector sees. NoValue where there is nothing to tell.
struct MonitorResult {
    double rate_pps = NoValue;
    double labCrossSection = NoValue;
    double labEnergy = 0, cmEnergy = 0, detectorEnergy = 0;
    double labSolidAngle_msr = NoValue, cmSolidAngle_msr = 0;
    MarkerBand labWindow{1e-4, 0}, cmWindow{1e-4, 0}, energyWindow;    // the second in angles of C
    bool inBeam = false;
};

struct MonitorTable {
    explicit MonitorTable(const MonitorInput& input);

    bool HasAngles() const { return !noReaction && !beyondMaximum && IsOpen(); }
    bool IsOpen() const { return !belowThreshold && !negativeBreakupQ; }    // the energy suffices
    bool AllowsKinematicsPlots() const { return IsOpen() && !gammaEnergyZero; }

    ReactionCinematiqueDistribution reaction;    // at the place of the reaction
    double q_MeV;                                // NoValue without a mass; the table is then empty
    bool noReaction = false;                     // the beam stops before
    bool belowThreshold = false, negativeBreakupQ = false, gammaEnergyZero = false, beyondMaximum = false;
    double optimumQ_MeV = NoValue;               // of a transfer between ions
    std::array<double, 4> angles;                // the given one and those that follow from it
    double cmCrossSection = NoValue;
    MonitorResult monitors[2];
};

// The excitations of C and D (MeV) that bring the Q value to its optimum, shared by mass.
std::array<double, 2> ShareOptimumExcitation(const MonitorInput& input, const MonitorTable& table);

// For the plot of the reaction, with the windows of the detector whose angle is given.
KinematicsPlotView GetPlotView(const MonitorInput& input, const MonitorTable& table);

// The Sommerfeld parameter is so small that the spins matter in scattering.
bool IsMottRegime(const Celement& beam, const Celement& target, double energy_MeVu);
