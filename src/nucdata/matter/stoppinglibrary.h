#pragma once

// Our own physics of single ions in single elements: stopping, straggling, scattering and reference ranges.
//
// Zp and Mp (u) are charge and mass of the ion, Zt and Mt those of the target element, E is the kinetic energy in
// MeV/u. Everything is finite and positive for Zp 1 to 200, Zt 1 to 100 and E from 0.001 to 50000 MeV/u.
// What a material does is asked in stopping.h, range.h and straggling.h.

// Electronic stopping by Hubert, Bimbot and Gauvin, MeV per mg/cm2. gas is 1 for a target in the gas state.
double HubertStopping(int Zp, double Mp, int Zt, double Mt, double E, int gas);
// Electronic stopping by Ziegler, Biersack and Littmark, eV per 1e15 atoms/cm2.
double ZieglerStopping(int Zp, double E, int Zt, int gas);
// Stopping by collisions with whole atoms, MeV per mg/cm2.
double NuclearStopping(int Zp, double Mp, int Zt, double Mt, double E);
// Electronic and nuclear stopping for high energies, MeV per mg/cm2; ls = 1 with the correction by Lindhard and
// Soerensen for heavy ions. The two doubles before E have no meaning; aux, which may be null, gets the electronic part.
double dedx(int Zp, int Zt, double Mp, double Mt, double* aux, double, double, double E, int gas, int ls);

// Variance of the energy loss, MeV2 per mg/cm2.
double enlost(int Zp, double Mp, int Zt, double Mt, double E);
// Variance of the scattering angle in space, rad2 per mg/cm2. A projected angle has half of it.
double omth(int Zp, double Mp, int Zt, double Mt, double E);

// Mass number of the ion for which range tables are made, Z 1 to 200.
int GetRangeBinMass(int Z);
// Range of that ion at 2.5 MeV/u in an element (1 to 92), mg/cm2.
double GetRangeBinR(int Zp, int Zt);
