#pragma once

#include "experiment/experimentguard.h"
#include "reactions/modelcrosssections.h"

#include <functional>
#include <optional>

// What all scans share: the experiment on loan, the loop over the points and the work at one of them.
//
//     ScanRun run(fragment);
//     const bool finished = ForEachPoint(monitor, count, [&](int i, RunMonitor& inner) {
//         change the set-up, tune
//         if (!TransmitSettingFragment(inner)) return false;
//         read CalculatedNuclei()
//         return true;
//     });

class BLOCK_Optic;
class Creglage;
struct RunMonitor;
struct ScanTable;

// Makes the fragment the setting fragment and starts without calculated nuclei. At its end the whole experiment is as
// it was, with one exception: a cross section that the user typed when a model run asked stays, and the old rates go.
class ScanRun {
public:
    explicit ScanRun(const Creglage& fragment, AblationRange::Prompt prompt = AblationRange::AskOnce);
    ScanRun(const ScanRun&) = delete;
    ~ScanRun();

private:
    std::optional<ExperimentGuard> guard;
    AblationRange range;
    bool scanTable;
    bool crossSectionTyped = false;
};

// The tuned blocks take its charges; their rigidities stay.
void UseAsSettingFragment(const Creglage& fragment);

// Shows the time that remains. False when it was stopped: by Esc, by a refused model run, or by a point that returns
// false.
bool ForEachPoint(RunMonitor& monitor, int count, const std::function<bool(int point, RunMonitor& inner)>& calculate);

// The steps of a scan are shares of its range, but a peak may lie within one of them. While a neighbour of the best point
// is much lower, points are added halfway to both. False when it was stopped.
bool ResolveNarrowPeak(ScanTable& table, int quantity, RunMonitor& monitor,
                       const std::function<bool(int point, RunMonitor& inner)>& calculate);

// By all mechanisms that are switched on. Afterwards the calculated nuclei are the entries of the setting fragment
// alone. False when it was stopped.
bool TransmitSettingFragment(RunMonitor& monitor);

// Tunes the line to the setting fragment from this block on in both directions; the block keeps its setting.
void TuneAround(BLOCK_Optic& kept);

int GetScanIntervals();    // of the scans over one parameter, by the options

// Secondary reactions for all target thicknesses up to the present one are then read from the table of the scans, which
// is empty so far. Only within a ScanRun.
void BeginSecondaryReactionScan();
