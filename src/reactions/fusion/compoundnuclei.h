#pragma once

#include "evaporation/abrasionablation.h"

#include <optional>
#include <vector>

class ReactionNew;
struct PartialWaves;
struct RunMonitor;

// Compound nuclei by excitation energy and angular momentum. Their number is the caller's; the partial waves only share it
// out, among groups that are close enough in angular momentum to decay alike.
class CompoundNuclei {
public:
    // So many (mb) of a reaction at the energy that it has now. Others may follow, with isotopes of its target nucleus.
    void Add(const ReactionNew& reaction, double crossSection_mb, const PartialWaves& waves);

    // Their evaporation.
    AblationTask MakeTask() const;

private:
    std::vector<SpinGroup> groups;
};

// The compound nuclei of the beam on the target in a window of excitation energies. They turn as the waves make them.
AblationTask MakeFusionInWindow(const ExcitedNucleus& window);

// What becomes of the nuclei that pass the barrier at the energy of a reaction, as shares of their number. The others end
// as residues, or part again.
struct FusionDecay {
    double fission = 0, breakup = 0;
};
std::optional<FusionDecay> CalcFusionDecay(const ReactionNew& reaction, RunMonitor* monitor = nullptr);    // none: stopped

// Those that fission without a compound nucleus, when this share of the compound nuclei without rotation does.
double GetFissionBesideCompound(const PartialWaves& waves, double fissionAtRest);

// All that the beam makes on its way through the production target, each depth with its own energy and cross section, of
// a natural element with each isotope. The cross sections of the task are means over the whole thickness.
AblationTask MakeFusionInTarget();

// Of the beam and the heaviest isotope of the target's main element.
Celement FindHeaviestCompound();
