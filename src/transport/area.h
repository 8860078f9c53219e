#pragma once

// Rates of one nucleus or of a rectangle of the chart, by all mechanisms that are switched on. The results go to the
// calculated nuclei; those that are there already are not calculated again.
//
//     ClearCalculatedNuclei();
//     if (CalcArea(Experiment().highest, Experiment().lowest, monitor) != AreaEnding::Finished) ...

#include <functional>
#include <vector>

#include "nucdata/element.h"
#include "platform/options.h"

struct RunMonitor;

// Where a command may ask and show. A scan needs none of it.
struct AreaHooks {
    // How far down to calculate secondary reactions; may change the nucleus; false: not at all.
    std::function<bool(Celement& lowest)> chooseRange = [](Celement&) { return true; };
    std::function<bool()> confirmStop = [] { return true; };    // after Esc; false: go on
    std::function<void(const Celement&)> atNucleus = [](const Celement&) {};    // at every place of the area, before it
};

enum class AreaEnding { Finished, Stopped, Refused };    // refused: the secondary reactions were not calculated

// Of the present mechanism, but for pick-up: the beam, or what it becomes with the target.
Celement GetHeaviestProduct();
Celement GetTopOfAllNuclei();      // with pick-up
FragmentRect GetProductRange();    // up to it, from the lightest; residues of fusion stay near the compound nucleus

// From the highest nucleus down; it changes the current nucleus. Model runs ask as AblationRangeSettings() says. From the
// top of all nuclei on, results that were read from a document are made anew where the line has production targets.
AreaEnding CalcArea(const Celement& highest, const Celement& lowest, RunMonitor& monitor, const AreaHooks& hooks = {});

// By which reactions a nucleus can come into the line: by those that are switched on, and the beam first of all as itself.
std::vector<int> ListReactionsOf(const Celement& nucleus);

// The current nucleus by all of them. False when it was stopped; nothing of it is kept then.
bool CalcNucleusAllMechanisms(RunMonitor& monitor, const AreaHooks& hooks = {});

// The same where the secondary reactions are known already: at the points of a scan.
bool CalcPreparedNucleus(RunMonitor& monitor);

// Every calculation starts here: what was refused or stopped before holds no longer. Secondary reactions in the target are
// calculated once for all nuclei of an area, where the options and the mechanism ask for them. CalcArea and
// CalcNucleusAllMechanisms do it themselves. False when the user refused or stopped it.
bool PrepareSecondaryReactions(const Celement& highest, Celement lowest, RunMonitor& monitor,
                               const AreaHooks& hooks = {});
bool AreSecondaryReactionsPossible();    // by the present mechanism
