#pragma once

class Celement;
class Compound;

// Stopping power of an ion in a material, MeV per mg/cm2 at the kinetic energy E in MeV/u. The elements of the
// material add up by their mass fractions (Bragg).

// Names of the methods as lists and legends show them.
struct MatterMethodNames {
    const char* stopping[6];  // 0 to 3 as below, 4 and 5 electronic and nuclear part of 1
    const char* rangeStraggling[2];
    const char* lateralRange[3];
    const char* energyStraggling[3];
    const char* angularStraggling[4];
    const char* equilibriumThickness[2];
};
extern const MatterMethodNames EnergyLossMethodNames;

// method: 0 Hubert, 1 Ziegler, 2 high energies with the correction by Lindhard and Soerensen, 3 without it,
// -1 the one chosen in the options. 0 for an ion at rest and for any other method.
double GetStoppingPower(const Celement& ion, const Compound& material, double E, int method = -1);

double StoppingHubert(const Celement& ion, double E, const Compound& material);
double StoppingAtima(const Celement& ion, double E, const Compound& material, int ls);
double StoppingZiegler(const Celement& ion, double E, const Compound& material);
double StoppingZieglerElectronic(const Celement& ion, double E, const Compound& material);
double StoppingZieglerNuclear(const Celement& ion, double E, const Compound& material);
// Of one element with charge Zt and mass Mt (u).
double StoppingNuclearComponent(const Celement& ion, int Zt, double Mt, double E);
