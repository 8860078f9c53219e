#pragma once

class Celement;
class Compound;

// How often an ion reacts on its way through matter (mb). Energies in MeV per mass unit.

// Total reaction cross section after Kox et al., Phys. Rev. C 35 (1987) 1678.
double TotalReactionCrossSection(int projectileZ, int projectileA, int targetZ, double targetA, double energy_MeVu);

// Loss cross section of an ion in a material: per element the total reaction cross section, or the fusion one where that
// is larger, weighted with the atomic fractions.
double FusionCrossSectionOnMaterial(const Celement& ion, const Compound& material, double energy_MeVu);
