#pragma once

#include <memory>
#include <vector>

#include "nucdata/collision/csfile.h"
#include "nucdata/element.h"
#include "numerics/distribution/distribution.h"

class Compound;
class User;
struct RunMonitor;
class ModelInputs;

// Fragments made in a thick target react again on their way out: lighter nuclei gain what heavier ones lose.

// What the calculation is for; the options have a filter of parent nuclei for each.
enum class SecondaryProcedure { OptimumTarget = 0, AllCoefficients = 1, Plots = 2 };

// Results for one beam on one target: for every nucleus the factor by which secondary reactions multiply its yield, for all
// thicknesses up to that of the target.
class Base_SR {
public:
    static constexpr int MaxEntries = 15001;

    int GetSize() const { return static_cast<int>(entries.size()); }
    const Celement* GetNucleus(int i) const { return i >= 0 && i < GetSize() ? &entries[i].nucleus : nullptr; }

    // Index of a nucleus; -1 in an empty memory, -2 when it is absent. With refresh an outdated memory is emptied first.
    int FindNucleus(const Celement& nucleus, bool refresh = false);

    // The factor at the present target thickness, at least 1. A nucleus that the beam does not make itself counts as made
    // with 1e-99 mb, so its factor is huge and the product of both is right.
    double GetCorrectionAt(int i) const;                                     // NoValue beyond the list
    double GetCorrection(const Celement& nucleus, bool refresh = false);     // 1 when absent

    void Clear();
    void Rebuild();                                   // clears and records the present settings
    void Refresh();                                   // clears when anything that it rests on has changed
    int GetMechanism() const { return mechanism; }    // for which it was made

    // For plots, over the depth in the target (mg/cm2): probabilities per beam particle for the fragment asked for, and for
    // all nuclei together. Primary: made by the beam itself; lost: in each slice; the last: without any losses.
    enum Curve { TotalOutput, PrimaryOutput, SecondaryOutput, LostFragments, WithoutCorrections, CurveCount };
    std::vector<distribution> fragmentCurves, sumCurves;    // by Curve; empty before a calculation
    std::vector<Ccross> parents;    // from which the fragment was made in the end, the beam first

private:
    friend int SecondaryReactionsInTarget(Base_SR&, RunMonitor&, const Compound&, SecondaryProcedure, const Celement&,
                                          const Celement*);
    struct Entry {
        Celement nucleus;
        std::vector<float> logFactor;    // over the depth
    };
    int Find(const Celement& nucleus) const;

    std::vector<Entry> entries;
    std::vector<int> places;             // in the list, by Z and N
    double thickness_mgcm2 = 0;
    int mechanism = -1;
    std::shared_ptr<const ModelInputs> inputs;
};

// What the beam makes itself (mb), from the user's list or the model as the options say; never less than the smallest.
constexpr double SmallestCrossSection_mb = 1e-99;
double DirectCrossSection(const Celement& nucleus);

// Fills the memory with all nuclei from the highest one (without it: the beam) down to the fragment. Returns the number of
// nuclei in that square; 0 when there was nothing to calculate or the user stopped it.
int SecondaryReactionsInTarget(Base_SR& memory, User* owner, const Compound& target, SecondaryProcedure procedure,
                               const Celement& fragment, const Celement* highest = nullptr);
// The same as a part of a longer run.
int SecondaryReactionsInTarget(Base_SR& memory, RunMonitor& monitor, const Compound& target, SecondaryProcedure procedure,
                               const Celement& fragment, const Celement* highest = nullptr);

// The memory that the transmission reads: the ordinary one, or while a scan over target thicknesses runs, its own.
enum class SecondaryTable { Ordinary, Scan };
Base_SR& SecondaryReactionMemory();
Base_SR& SecondaryReactionMemory(SecondaryTable table);
bool& UseScanSecondaryTable();
