#pragma once

#include "numerics/distribution/distribution.h"

class Fireball;
struct ExcitationSettings;

// Excitation energy that the abrasion leaves in the prefragment, by four models. A nucleus as heavy as the projectile
// counts as one with one nucleon removed.

enum class ExcitationModel { Geometrical = 0, Gaimard = 1, Parametrised = 2, Exponential = 3 };

struct PrefragmentExcitation {
    ExcitationModel model = ExcitationModel::Parametrised;
    double mean_MeV = 0;
    double width_MeV = 0;      // one sigma
    int abraded = 1;           // nucleons removed

    // Density of the energy (1/MeV), normalised over positive energies.
    double Density(double energy_MeV) const;
    distribution GetCurve(const char* name) const;
};

// By mass number of the prefragment. Parameters that are left out come from the settings.
PrefragmentExcitation ExcitationEnergyGeometrical(const Fireball& geometry, double remainingA);
PrefragmentExcitation ExcitationEnergyGaimard(const Fireball& geometry, int remainingA, double holeDepth_MeV = -1);
PrefragmentExcitation ExcitationEnergyParametrised(const Fireball& geometry, int remainingA,
                                                   const ExcitationSettings& settings);
PrefragmentExcitation ExcitationEnergyParametrised(const Fireball& geometry, int remainingA);
PrefragmentExcitation ExcitationEnergyExponential(const Fireball& geometry, int remainingA,
                                                  double meanTemperature_MeV = -1);

// By any of the four, with the parameters of the settings.
PrefragmentExcitation GetExcitationByModel(ExcitationModel model, const Fireball& geometry, double remainingA);

// By the model of the settings, with the thermalisation where it is switched on.
PrefragmentExcitation GetPrefragmentExcitation(const Fireball& geometry, double remainingA);

// Share of the friction energy that has turned into heat when the prefragment begins to evaporate; 1 all of it.
double ThermalisationFactor(double excitation_MeV, int A, double chordProjectile_fm, double chordTarget_fm);
