#pragma once

#include <array>

// Capture and loss of electrons by fast ions. Cross sections are in cm2 per atom of the target, energies in MeV/u.

// Capture from shell n of the target into shell m of the ion, eikonal approximation: J. Eichler, Phys. Rev. A 32 (1985)
// 112. The charges are those that the electron sees: c1 and c2 in the target, zp in the ion.
double CaptureCrossSection(double c1, double zp, double c2, int n, int m, double E);
// The sum over shells n and m, each with all its electrons and all its places.
double CaptureShellSum(double c1, double zp, double c2, int nlo, int nhi, int mlo, int mhi, double E);

// Capture of quasi-free electrons with emission of a photon, into the K shell and into all shells.
double RadiativeCaptureK(double Zp, double E);
double RadiativeCaptureTotal(double Zp, int Zt, double E);
// Electrons of the target that are slow compared with the ion.
double QuasiFreeElectrons(int Zt, double E);

// Loss of one electron of a hydrogen-like ion.
double ElectronLossCrossSection(double Zp, int Zt, double E);
// The universal function of the loss, of u = (v / Zp)^2 in Bohr velocities: a table up to 95, its continuation above.
// The table has no value up to 0.1.
double LossFunctionTable(double u);
double LossFunctionAsymptotic(double u);

// Charges that the electrons of an atom see in its shells 1 to 4, and how many there are of them.
struct TargetShells {
    int count;
    std::array<double, 4> electrons, charge;
};
TargetShells GetTargetShells(int Zt);

// Ions with 0 to 27 electrons in their ground states.
constexpr int MaxTrackedElectrons = 27;
struct ChargeExchangeRates {
    int states;                                           // bare ion included
    std::array<double, MaxTrackedElectrons + 1> capture;  // from n to n + 1 electrons
    std::array<double, MaxTrackedElectrons + 1> loss;     // from n to n - 1
};
// States beyond the first that is rarer than given, relative to the most frequent one, are left out.
ChargeExchangeRates GetChargeExchangeRates(int Zp, int Zt, double E, double rarest = 0);

// Fractions of ions with n electrons behind a thick layer.
std::array<double, MaxTrackedElectrons + 1> GetEquilibriumFractions(const ChargeExchangeRates& rates);

// Charge states at relativistic energies. F[n] is the fraction with n electrons, n = 0 to 27, for ions of charge Z.
// flag 777 and mode 1: after the thickness t (mg/cm2), F holds the fractions before the layer; mode 2: of ions that start
// with them at all depths of it; all other flags and modes: in equilibrium. out gets the mean charge, the most probable one,
// the thickness (mg/cm2) at which equilibrium is reached, and the width of the distribution. Returns 1, or -1 when there is
// no such ion or target.
int GlobalExtern(double* F, double* out, int, double A, double Z, double Mt, double Zt, double t, double E, int flag,
                 int mode);
