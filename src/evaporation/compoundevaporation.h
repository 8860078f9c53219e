#pragma once

#include "nucdata/element.h"

#include <array>

class distribution2;
struct EvaporationSettings;
struct RunMonitor;

// Those of the program, with fission and break-up.
EvaporationSettings GetCompoundDecaySettings();

// What happens to the compound nucleus at one depth of the target.
struct CompoundDecay {
    double excitation_MeV = 0;            // given
    double crossSection_mb = 0;           // given: of fusion
    double breakup_mb = 0;                // at any step
    double firstChanceFission_mb = 0;     // of the compound nucleus
    double fission_mb = 0;                // the same, and of what is left when it has emitted particles
    double sum_mb = 0;                    // residues, fission and break-up of the whole run
    double residue_mb = 0;
    double firstChanceBreakup_mb = 0;     // of the compound nucleus
};

// Evaporates the compound nucleus at the first rows, at most all three. The curve receives the fission cross section
// against the excitation energy. False when stopped; the rows then stay as they were.
bool RunCompoundEvaporationAtDepths(const Celement& compound, std::array<CompoundDecay, 3>& rows, int lastRow,
                                    double angularMomentum = 0, distribution2* curve = nullptr,
                                    RunMonitor* monitor = nullptr);
