#pragma once

#include "transport/transmission.h"

// The charge states of one nucleus: every combination that the sections of the line can select is transmitted.
class ChargeStateOptimization {
public:
    ChargeStateOptimization();

    int good = 0;           // combinations that arrive
    int all = 0;            // tried
    int removed = 0;        // known to fail from an earlier one
    int lastOnly = 0;       // failures that say nothing about others

    // True when the combination must fail: it agrees with a failed one up to where that was lost.
    bool MustFail(const Creglage& ion);
    void LearnFrom(const Ccalc& record, bool transmitted);

private:
    bool patternActive = false;
    std::vector<int> pattern;    // charge for each section, AnyCharge where it does not matter
};

// GLOBAL can follow the charges of fast ions from layer to layer, where they do not reach their equilibrium.
bool FollowsChargesByLayer(const Celement& ion);

int GetChargeAfterReaction(const Celement& product);    // with which it is made

// With which energy an ion enters the section behind a magnet.
enum class SectionEnergy {
    Selected,    // the one for which the magnet is set
    Carried      // the mean with which it arrives: the magnet will be tuned to it
};

// Gives the record one combination after the other, with the fractions of its charges in the columns of the materials,
// and calls the evaluation. Those below the limits of the options are left out. False when the user stopped it.
bool ForEachChargeCombination(Ccalc& record, RunMonitor& monitor, SectionEnergy rule,
                              const std::function<void()>& evaluate);

// Only its own combination, whatever the limits say.
void PutChargeFractions(Ccalc& record);

// The charges of an ion for which nobody has chosen any. In each section it keeps the electrons for which the line is set
// as long as the matter before leaves them to some of the ions; else it has the most probable charge. An ion source gives
// all ions the charge of the beam.
void TakeChargesOfLine(Creglage& ion);

// Transmits and stores them. False when the user stopped it.
bool CalcChargeStateCombinations(Ccalc& record, RunMonitor& monitor, const WalkOptions& options,
                                 ChargeStateOptimization& statistics);

// Shown after a nucleus while the debugging switch is on.
extern std::function<void(const ChargeStateOptimization&)> ShowChargeStateStatistics;
