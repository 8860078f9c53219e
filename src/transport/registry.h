#pragma once

#include <array>
#include <vector>

#include "nucdata/decay/isomer.h"
#include "transport/calculatednucleus.h"
#include "transport/productiontarget.h"

// Everything calculated so far. The program has one; moving it puts all results aside.
struct NucleusRegistry {
    static constexpr int MaxNuclei = 40000;
    static constexpr int MaxPreviousArea = 30000;

    std::vector<Ccalc> nuclei;          // an entry for each nucleus, mechanism and combination of charge states
    std::vector<Ccalc> previousArea;    // nuclei of an earlier calculation, to do them again
    IsomerStore isomers;
    double rateSum = 0;                 // pps, over all entries
    bool keepIsomersOnClear = false;    // also keeps the production targets
    std::array<ProductionTarget, 3> productionTargets;

    int GetLastIndex() const { return static_cast<int>(nuclei.size()) - 1; }    // -1: empty
    Ccalc& operator[](int i) { return nuclei[i]; }
    const Ccalc& operator[](int i) const { return nuclei[i]; }
};
NucleusRegistry& CalculatedNuclei();

enum class MatchKind {
    SameNucleus = 0,
    SameSetting = 1,        // nucleus, beam flag and all charges
    SameMechanism = 2,      // nucleus and mechanism
    SameCombination = 3,    // nucleus, charges and mechanism
    HighestRate = 4         // the strongest entry of the nucleus
};

void ClearCalculatedNuclei();
// Stores a copy; of a combination that is there already the first result stays. A full registry takes no more.
void AddCalculatedNucleus(const Ccalc& record);
// After entries of a nucleus were added: the sum of all goes into each of them, and that of its charge states into those of
// the present mechanism.
void UpdateTotals(const Celement& nucleus);
// All its entries, or those of one mechanism. Returns how many; the last entries fill the gaps.
int RemoveCalculatedNucleus(const Celement& nucleus, int mechanism = -1);

// Index of the first match, -1 when there is none.
int FindCalculatedNucleus(const Creglage& probe, MatchKind kind, int mechanism = 0);
int FindCalculatedElement(const Celement& nucleus);
// The entry that stands for a nucleus: the one with these charges by the main mechanism, or else the strongest.
// Null: nothing of the nucleus arrives.
const Ccalc* FindMainEntry(const Creglage& setting);

// The rate of a nucleus over several of its entries.
enum class RateOf {
    MainReaction,    // with the charges of the setting; the regions of abrasion-fission are one reaction
    AllReactions,    // with these charges
    Nucleus          // with any
};
struct RateSum {
    double total_pps = 0;
    double primary_pps = 0;    // without the gain by secondary reactions in the target
};
RateSum SumRates(const Creglage& setting, RateOf which);
// The first entry of the nucleus with another setting or mechanism.
int FindCalculatedVariant(const Creglage& probe, MatchKind kind, int mechanism = 0);
int CountCalculatedNuclei(const Creglage& probe, MatchKind kind, int mechanism = 0);    // -1 for an empty registry

void ClearPreviousArea();
void AddPreviousAreaNucleus(const Ccalc& record);
void SaveAsPreviousArea();

// Isomers of calculated nuclei. Their number, -1 for none.
int RebuildIsomerList();
int RegisterIsomer(const Celement& nucleus);
int FindIsomer(const Celement& nucleus);    // -1: there are none, -2: none of this nucleus

// Descending by Z, N, charges and mechanism, as reports and documents want it.
void SortCalculatedNuclei();
// What a view of a block shows: the ions behind it, or those that stay inside.
enum class BlockView { Behind, Stopped };
// The setting fragment first, then the rest of the current nucleus, then all others, each by their rate there. Where
// nothing comes out, the rate on arrival decides. The setting fragment leaves half of the curves of a plot to the others.
void SortRegistryForBlock(BLOCK* block, bool currentIsSettingFragment, BlockView view = BlockView::Behind);

// Transmission of a nucleus over all its mechanisms, in percent. With estimate the abrasion-fission regions that were
// not calculated count by their cross sections. NoValue when nothing is known.
double CalcOverallTransmission(const Celement& nucleus, bool estimate);

// Nuclei that so many beam particles make in the target, or in the material where a secondary beam is made, before any
// loss.
double CalcProduction(const Ccalc& record, double beamParticles);
// Rate (pps) on arrival at a block, or behind it. Never negative; 0 before the block in which the nuclei are made.
double CalcRateAfterBlock(const Ccalc& record, const BLOCK* block, bool include = false);
double CalcImplantationRateInBlock(const Ccalc& record, const BLOCK* block);    // of ions stopped in a material
