#pragma once

#include <string>
#include <vector>

#include "nucdata/reglage.h"
#include "reactions/mechanismnames.h"

class BLOCK;

// Columns of the results of a nucleus: nine for the whole line, then a group for every block, which begins at
// BLOCK::firstColumn. Transmissions are fractions.
enum ResultColumnIndex {
    ColRate,                  // at the end of the line, pps
    ColReactionTotal,         // pps, over all charge states of this reaction
    ColReaction,              // code of the reaction mechanism
    ColAllReactionsTotal,     // pps, over all entries of the nucleus
    ColCrossSectionTarget,    // mb
    ColCrossSectionStripper,
    ColTotalTransmission,
    ColEnergyAfterTarget,     // MeV/u, behind target and stripper
    ColEnergyDeviation,
    FixedColumnCount
};

enum BlockColumnIndex {
    BlockColTransmission, BlockColXSpace, BlockColYSpace, BlockColXAngle, BlockColYAngle,
    BlockColUnreacted, BlockColChargeRatio, BlockColUnstopped,    // materials and gas-filled separators
    BlockColSecondaryReactions,                                   // target
    BlockColSurvival = 5, BlockColRegularEfficiency, BlockColEfficiencyFromRate    // delay blocks
};

// Codes beyond the production mechanisms of the options: products of the materials marked as production targets.
constexpr int MechanismSecondaryTarget = 9;    // 9, 10 and 11
constexpr int TransportMechanismCount = 12;
extern const char* const TransportMechanismShortNames[TransportMechanismCount];

// The reaction that brings a nucleus into the line while nobody asks for another one: the main one of the options. The
// beam itself is no product. It passes the target as a fragment that has lost nothing.
int ReactionOf(const Celement& nucleus);

// A nucleus with its charge in every section of the line, and what was calculated for it by one reaction. All that is
// asked of the record is answered for that reaction, whatever the options say.
class Ccalc : public Creglage {
public:
    Ccalc() : Ccalc(14, 14) {}
    Ccalc(int Z, int N) : Ccalc(Creglage(Z, N, Z)) {}
    explicit Ccalc(const Creglage& setting) : Ccalc(setting, ReactionOf(setting)) {}
    Ccalc(const Creglage& setting, int mechanism);

    // 0 for a column that the present line does not have.
    double Get(int column) const { return column < 0 || column >= GetColumnCount() ? 0 : results[column]; }
    void Put(int column, double value) { if (column >= 0 && column < GetColumnCount()) results[column] = value; }
    double GetOfBlock(const BLOCK& block, int column) const;
    void PutOfBlock(const BLOCK& block, int column, double value);
    double* GetRow() { return results.data(); }
    int GetColumnCount() const { return static_cast<int>(results.size()); }

    // Follows the present line; true when nothing had to change. Otherwise all results are 0. The reaction is none of them.
    bool ResizeResults();
    void ClearResults() { SetAllResults(0); }
    void SetResultsToOne() { SetAllResults(1); }
    void SetAllResults(double value);

    // They also forget that secondary reactions were folded into the cross section.
    void AssignNucleus(const Celement& nucleus);
    void SetNucleus(int Z, int N) { AssignNucleus(Celement(Z, N)); }
    void AssignSetting(const Creglage& setting);
    void Assign(const Ccalc& other);

    int GetMechanism() const { return static_cast<int>(results[ColReaction]); }
    void SetMechanism(int code) { results[ColReaction] = code; }
    bool GetFlag() const { return GetMechanism() == 0 && IsBeam(); }    // the primary beam itself

    bool MatchesMechanism(const Celement& nucleus, int mechanism) const;
    // The first count charges equal; all of them when count is below 1.
    bool MatchesChargeStates(const Creglage& probe, int mechanism, int count = 0) const;

    // Product of the transmissions of all blocks up to the last optical one or the first Faraday cup. Detectors behind
    // the spectrometer do not count.
    double ComputeTotalTransmission();

    // Of decay on the way to the end of the line: what the blocks transmit over all their other factors.
    double GetSurvivalInFlight() const;

    bool secondaryCoefApplied = false;    // the gain by secondary reactions is part of the cross section
    bool fromDocument = false;            // nothing is known of what it makes in production targets

private:
    std::vector<double> results = std::vector<double>(FixedColumnCount);
};

// The record that the calculation of one nucleus works on; it keeps the last result.
Ccalc& WorkCalc();
