#pragma once

class Celement;
class distribution;

// One sampled spectrum of a nucleus on another axis. The result keeps its own number of points; its range and contents
// follow from the spectrum given. Areas are conserved.

// Momentum (MeV/c) to kinetic energy (MeV/u) and back.
void ConvertMomentumToEnergyDistribution(const Celement& nucleus, const distribution& momentum, distribution& energy);
void ConvertEnergyToMomentumDistribution(const Celement& nucleus, const distribution& energy, distribution& momentum);

// Momentum (MeV/c) to magnetic rigidity (Tm) and electric rigidity (MJ/C) of an ion of the given charge, which
// may be a mean one.
void ConvertMomentumToBrhoDistribution(double charge, const distribution& momentum, distribution& brho);
void ConvertMomentumToErhoDistribution(const Celement& nucleus, double charge, const distribution& momentum,
                                       distribution& erho);

// Momentum (MeV/c) to velocity in units of the velocity beta.
void ConvertMomentumToRelativeVelocityDistribution(const Celement& nucleus, const distribution& momentum,
                                                   distribution& velocity, double beta);

// The axis in percent around a reference value: 100 (x - reference)/reference.
void RebinDistributionScaled(const distribution& source, distribution& scaled, double reference);

// Energy per nucleon at which a nucleus moves with the velocity at the given energy times the factor.
double ScaleEnergyByVelocity(double energy_MeVu, double factor);
