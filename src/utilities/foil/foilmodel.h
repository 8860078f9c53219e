#pragma once

#include "beamline/optics/matrix.h"
#include "nucdata/compound.h"
#include "nucdata/proj.h"
#include "plotdata/contents/curveset.h"

#include <optional>

// How hot a stripper foil gets in a beam of heavy ions, and how long it lives until radiation damage or sublimation
// destroys it. The constants of sublimation are those of carbon.
//   [1] pulsed beams: Phys. Rev. ST Accel. Beams 11 (2008) 020401
//   [2] stationary beams: preprint P9-2005-110
//   [3] heat capacity of carbon: Proceedings of the 1999 PAC, New York, p. 3300
// Power densities in W/cm2, temperatures in K, times in s.

struct FoilSettings {
    enum Structure { Stationary = 0, Pulsed, Rotating, PulsedAndRotating };
    enum Shape { Gaussian = 0, Ellipse, Rectangle };

    int FluxStructure = Stationary;
    int BeamShape = Gaussian;
    int HeatCapacityMode = 0;               // 0 that of carbon at the temperature, 1 CapacityConstant
    int PlotMode = 1;                       // the simulation of pulses takes 1000 x 10^PlotMode steps
    bool SelectK1 = true;                   // k1 follows from the Z of the projectile
    double PulseDuration = 0.01;            // s
    double RepetitionFrequency = 5;         // Hz
    double RotationTargetRadius = 20;       // cm
    double RotationTargetFrequency = 5;     // Hz
    double epsilon = 0.8;                   // emissivity
    double DisplacementEnergy = 25;         // eV
    double foil_k1 = 50, foil_k2 = 870;     // of the damage law; k2 in K
    double foil_k10 = 50, foil_k11 = -0.07;    // k1 = k10 exp(k11 Z)
    double Alpha2 = 7.83e10;                // cm K^1/2 / s, [2]
    double Alpha1 = 8.12e10;                // g K^1/2 / s / cm2, [1]
    double CapacityConstant = 0.502;        // J/g/K
    double KOVAcoef = 1.7;                  // factor of the power in [2]
    double InitialTemperature = 293;        // also that of the surroundings
    double procent = 90;                    // of a Gaussian beam inside the area that is quoted

    bool IsPulsed() const { return FluxStructure == Pulsed || FluxStructure == PulsedAndRotating; }
    bool Rotates() const { return FluxStructure >= Rotating; }
};

FoilSettings& RememberedFoilSettings();    // of this document

struct FoilSetup {
    Cproj projectile;
    Compound foil;
    BEAM beam;    // X and Y (mm) are the sigmas, the semi-axes or the half sides of the spot
    FoilSettings settings;

    double GetThickness_gcm2() const { return foil.GetThicknessInUnit(ThicknessUnit::GCm2Path); }
};

// ---- the beam

double GetGaussRadius(double percent);                      // that holds this share of a Gaussian spot, in sigmas
double SigmaFromArea(double area_cm2, double percent);      // mm; 0 unless the share is 5 to 99.9 %

struct FoilSpot {
    double radius_mm = 0;         // of a Gaussian one
    double area_cm2 = 0;
    double centre_percm2 = 0;     // share of the beam that a cm2 at the centre would get
};
FoilSpot CalcFoilSpot(const FoilSetup& setup);

// What a point of the foil sees of pulses and rotation.
struct FoilPulses {
    double length_s = 0, rate_Hz = 0;
    double onRatio = 1;
};
FoilPulses ReducePulseStructure(const FoilSettings& settings, double spotWidth_mm);

double GetLostPowerShare(const Cproj& projectile, const Compound& foil);

// ---- radiation damage

double DisplacementCrossSection(const Cproj& projectile, const Celement& element, double displacement_eV);    // cm2
double GetDamageK1(const FoilSettings& settings, int projectileZ);
double DamageLifetime(const FoilSettings& settings, int projectileZ, double displacements_pers, double T);

// ---- heat and sublimation

constexpr double StefanBoltzmann = 5.67e-12;    // W/cm2/K^4; a foil radiates from both faces

double StationaryFoilTemperature(double power, double emissivity, double T0);
double FoilHeatCapacity(const FoilSettings& settings, double T);                                       // J/g/K
double FoilHeatingRate(const FoilSettings& settings, double T, double thickness_gcm2, double power);    // K/s
double SublimationRate1(const FoilSettings& settings, double T);                                       // g/cm2/s
double SublimationRate2(double thickness_cm, double u, double alpha);    // cm/s at T^4 = u x thickness^2

// Until half of the foil is left, by [2]; -1 or -2 when that never happens. The curve gets the thickness in micron
// against the logarithm of the time.
double StationarySublimationLifetime(const FoilSettings& settings, const Compound& foil, double power,
                                     int intervals = 128, Curve* thickness = nullptr);

// ---- all of it, at the centre of the spot

struct FoilResults {
    FoilPulses pulses;
    double current_puAcm2, beamPower, flux_percm2s, lostPower;    // during a pulse
    double displacements_pers;
    double temperature_K;                                         // under the mean power
    double damageLifetime_s, sublimationLifetime_s;
    double rise_s, plateau_s, fall_s;                             // for 1 K
};
std::optional<FoilResults> EvaluateFoil(const FoilSetup& setup);    // nothing without a spot or without intensity
