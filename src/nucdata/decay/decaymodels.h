#pragma once

#include "nucdata/tables/nuclearproperties.h"

#include <array>
#include <string>

class Celement;

// Systematics of half-lives (s) for nuclei that nobody has measured. NoValue: no answer; 1e20: stable.

// model: 0 table of calculated values, 1 Brown, 2 Wapstra, 3 Keller and Munzel, 4 experiment.
double CalcAlphaDecayHalfLife(const Celement& nucleus, int model);
// From the decay energy (MeV) and the charge of the daughter alone, models 1 to 3; the logarithm.
double AlphaDecayLogHalfLife(double q_MeV, int daughterZ, int model);
// 1: bound, 0: emitter below the Coulomb barrier, -1: above it.
int GetAlphaClass(const DecayData& data);

// model: 0 to 3 formulas of Ren and Xu, 4 the longest of them, 5 Karpov and Zagrebaev.
double CalcSpontaneousFissionHalfLife(const Celement& nucleus, int model);
// Models 0 to 3 and 5 before any limit is applied: the logarithm of the half-life in years.
double SpontaneousFissionLogYears(const Celement& nucleus, int model);
constexpr double Year_s = 31556926;

// One- and two-proton emission by the options of the program; NoValue for a nucleus above the barrier.
double CalcProtonEmissionHalfLife(const Celement& nucleus, DecayData* data = nullptr);
int GetProtonClass(double separation_MeV, double withBarrier_MeV);    // as the alpha class, of one or two protons

// Widths (MeV) for decay into two nuclei with orbital angular momentum L = 0 to Lmax, at most 21. Zeros when an
// argument is not positive. A half-life is DecayWidthConstant / width.
using DecayWidths = std::array<double, 22>;
constexpr double DecayWidthConstant = 4.575e-22;    // MeV s
// Penetrability of the Coulomb and centrifugal barrier from exact wave functions, times the Wigner limit.
DecayWidths DecayHalfLifeModel1(double A1, double Z1, double A2, double Z2, int Lmax, double r0_fm, double q_MeV);
// Semiclassical penetrability. With r0 near 1 fm it gives the measured half-lives of cluster emitters.
DecayWidths DecayHalfLifeModel2(double A1, double Z1, double A2, double Z2, int Lmax, double r0_fm, double q_MeV);
// The one chosen for protons in the options.
DecayWidths CalcProtonDecayWidths(double A1, double Z1, double A2, double Z2, int Lmax, double r0_fm, double q_MeV);
// The same for one or two protons that leave a nucleus, with the radius of the options.
DecayWidths GetProtonEmissionWidths(const Celement& nucleus, int protons, int Lmax, double separation_MeV);

// Where masses come from, for dialogs: "AME2012 (database) + LDM#2".
std::string FormatMassSourceCaption();
