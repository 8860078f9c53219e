#pragma once

#include <string>

class Celement;
class Compound;

// Thickness (mg/cm2) behind which the charge states no longer depend on the charge before the material, and the
// cross sections (cm2 per atom) of capture and loss of electrons from which it follows. E in MeV/u.

// method 1: own estimate from cross sections, else GLOBAL, which has no value for Z <= 2 and up to 30 MeV/u.
// Both take the first element of the material.
double GetEquilibriumThickness(int method, const Celement& ion, double E, const Compound& material);
double GlobalEquilibriumThickness(const Celement& ion, double E, int Zt, double Mt);
double EquilibriumThicknessFromData(const Celement& ion, double E, const Compound& material);
