#pragma once

class Celement;
class Compound;

// Thickness (mg/cm2) behind which the charge states of an ion no longer depend on its charge before the material. The
// first element of the material counts. E in MeV/u.

// method 1: own estimate from cross sections, without a value for ions much slower than their K electrons; others:
// GLOBAL, which has none for Z <= 2 and up to 30 MeV/u.
double GetEquilibriumThickness(int method, const Celement& ion, double E, const Compound& material);

double GlobalEquilibriumThickness(const Celement& ion, double E, int Zt, double Mt);
double EquilibriumThicknessFromData(const Celement& ion, double E, const Compound& material);

// Cross section (cm2) of capture into the shells that the file "charge_data/x<Zt>.data" of the program lists. Returns
// 1, or why there is none: -1 no file, -2 no count, -3 a count below 1, -4 a record is not complete.
int ReadChargeDataFile(double Zp, int Zt, double E, double* sum);
