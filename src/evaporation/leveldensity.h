#pragma once

#include "platform/options.h"

class Celement;

// States of excited nuclei. Energies and temperatures in MeV, densities in 1/MeV. Ignatyuk et al., Sov. J. Nucl. Phys.
// 21 (1975) 255 and 29 (1979) 450; Junghans et al., Nucl. Phys. A629 (1998) 635.

enum class NuclearShape { GroundState, Saddle };    // a fissioning nucleus has more surface and no shells

// Level-density parameter (1/MeV) of a Fermi gas in a drop; surface: over that of a sphere.
double FermiGasParameter(double A, double surface = 1);

// What the level density of one nucleus needs, worked out once for many energies.
class LevelModel {
public:
    LevelModel() = default;
    LevelModel(int Z, int N, NuclearShape shape, const EvaporationSettings& settings);

    double LogDensity(double excitation_MeV) const;
    double Temperature(double excitation_MeV) const;
    // Both at once, for the inner loops.
    void Get(double excitation_MeV, double& logDensity, double& temperature) const;

    double GetParameter() const { return a; }             // 1/MeV, without shell effects
    double GetParameter(double excitation_MeV) const;     // with those that are left at this energy
    double GetPairingShift() const { return pairingShift; }

private:
    double EffectiveEnergy(double excitation_MeV) const;

    double a = 1, logA = 0;
    double pairingShift = 0, condensation = 0, shell = 0, shellFading = 0;
};

double LevelDensity(const Celement& nucleus, double excitation_MeV);
double NuclearTemperature(const Celement& nucleus, double excitation_MeV);

// Level-density parameter a (1/MeV): the plain one, or the one with the shell effects left at an energy.
double LevelDensityParameter(const Celement& nucleus, NuclearShape shape = NuclearShape::GroundState);
double LevelDensityParameter(const Celement& nucleus, double excitation_MeV, NuclearShape shape);

// Energy that breaks the pairs of a nucleus; forced: also where the state-density model leaves it out.
double PairingShift(const Celement& nucleus, bool forced = false, NuclearShape shape = NuclearShape::GroundState);

// Growth (fm) of the touching distance by tunnelling, for two partners of the summed mass A.
double CubeRootPolynomial(double A, const EvaporationSettings& settings = Settings().evaporation);

// Limiting temperature (MeV) above which a nucleus of this mass breaks up.
double InterpolateSettingAtMass(double A);
