#pragma once

#include "nucdata/tables/nuclidedatabase.h"

#include <string>

class s_me_table;

// How long does a nucleus live? In seconds; 1e20 means stable, NoValue unknown or unbound.

constexpr double StableHalfLife_s = 1e20;

namespace HalfLifeSource {
enum : int { Database = 0, BetaTable = 1, AlphaModel = 2, ProtonModel = 3, FissionModel = 4 };
}

// With unboundToo a source without a value answers from the decay energies.
double GetHalfLifeFromSource(const Celement& nucleus, int source, bool unboundToo = false, double* error = nullptr);

// mode: 0 experiment, 1 shortest of the models, 2 experiment and otherwise the models, 3 experiment, and the models for
// entries with a private note, which is returned as well.
double GetHalfLife(const Celement& nucleus, int mode, std::string* note = nullptr, double* error = nullptr);

// The part that decays per ns of its own clock. Without a measured half-life it is 0.
double GetDecayRate(const Celement& nucleus);

// For a decay mode as in the isotope map; 16 finds the mode out and returns it.
double GetPartialHalfLife(int Z, int N, int& decayMode);
// model: 0 and 1 beta decay, 2 proton emission, 3 alpha decay, 4 spontaneous fission.
double GetModelHalfLife(const Celement& nucleus, int model, double* error = nullptr);

// 1 for a known isotope, otherwise 1 + the first source that lets the nucleus live longer than 1e-19 s; 0 for none.
int GetHalfLifeSourceCode(const Celement& nucleus);
double GetTableHalfLife(const s_me_table& table, const Celement& nucleus, double* error = nullptr);

// Value and unit as people write it: 90 s is 1.5 "m". Value -776: below all units, -777: stable.
const char* HalfLifeToDisplayUnit(double halfLife_s, double& value);
