#pragma once

class Celement;
class Compound;
class distribution;

// Energy (MeV) that ions of a spectrum (MeV/u) leave in a material, with its straggling. The area stays.
distribution TransportEnergyDistribution(const Celement& ion, const Compound& material, const distribution& energy);
