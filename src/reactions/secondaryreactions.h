#pragma once

#include <string>
#include <vector>

#include "nucdata/csfile.h"
#include "nucdata/element.h"

class Compound;
class User;

// Fragments made in a thick target react again on their way out, so that lighter nuclei gain what heavier ones lose.

// Which filter of the options limits the nuclei that take part.
enum class SecondaryProcedure { OptimumTarget = 0, AllCoefficients = 1, Plots = 2 };

// Memory of one calculation: nuclei with the factor by which secondary reactions multiply their yield, for every
// thickness up to that of the target it was made for.
class Base_SR {
public:
    static constexpr int MaxEntries = 15001;

    int GetSize() const { return static_cast<int>(entries.size()); }
    const Celement* GetNucleus(int i) const;    // none beyond the list

    // Index of a nucleus; -1 for an empty memory, -2 when absent. With refresh a memory made for other settings is
    // emptied first.
    int FindNucleus(const Celement& nucleus, bool refresh = false);

    // Factor on the yield at the present target thickness, at least 1; of nuclei that are not made directly, on a
    // direct cross section of 1e-99 mb.
    double GetCorrectionAt(int i) const;                                     // NoValue beyond the list
    double GetCorrection(const Celement& nucleus, bool refresh = false);     // 1 when absent

    void Clear();
    void Rebuild();             // clears and records the present settings
    void Refresh();             // clears when beam, target, mechanism or models have changed
    int GetMechanism() const { return mechanism; }    // for which it was made

    // Curves over the depth in the target (mg/cm2), from 0 to its thickness.
    enum Curve { TotalOutput, PrimaryOutput, SecondaryOutput, LostFragments, WithoutCorrections, CurveCount };
    std::vector<double> depth_mgcm2;
    std::vector<double> fragmentCurves[CurveCount];    // of the fragment asked for
    std::vector<double> sumCurves[CurveCount];         // of all nuclei calculated
    std::vector<Ccross> parents;                       // probability to reach the fragment through this nucleus

private:
    friend int SecondaryReactionsInTarget(Base_SR&, User*, const Compound&, SecondaryProcedure, const Celement&,
                                          const Celement*);
    struct Entry {
        Celement nucleus;
        std::vector<float> logCorrection;    // over the depth
    };
    std::vector<Entry> entries;
    std::vector<int> place;                  // of a nucleus in the list, by Z and N
    int mechanism = -1;
    std::string settings;
};

// Fills the memory for the beam on a target: all nuclei from the highest one (none: the beam) down to the fragment that
// the filters let take part. Returns the number of nuclei in that square; below 1 nothing was calculated.
int SecondaryReactionsInTarget(Base_SR& memory, User* owner, const Compound& target, SecondaryProcedure procedure,
                               const Celement& fragment, const Celement* highest = nullptr);

// The memory that the transmission reads: the ordinary one, or that of a scan over target thicknesses while its switch
// is on.
Base_SR& SecondaryReactionMemory();
Base_SR& SecondaryReactionMemory(bool ofScan);
bool& UseScanSecondaryTable();
