#pragma once

#include <vector>

#include "platform/options.h"

class Compound;
class FissileNucleus;

// What the result of a model rests on, as one value. A result that is kept holds as long as the present inputs equal its
// own; how close they are does not count, or its figures would tell what was calculated before.
//
//     ModelInputs().AddBeam().AddTarget(TargetMaterial()).AddDecay()
class ModelInputs {
public:
    template <class... Numbers>
    ModelInputs& Add(Numbers... more)
    {
        (numbers.push_back(static_cast<double>(more)), ...);
        return *this;
    }
    ModelInputs& AddBeam();                            // the nucleus and its energy
    ModelInputs& AddTarget(const Compound& target);    // its atoms, however many there are
    ModelInputs& AddSlowingDown();                     // the thickness of the target, and how the beam loses energy in it
    ModelInputs& AddDecay();                           // of a given nucleus at a given excitation energy
    ModelInputs& AddFusion();
    ModelInputs& AddFission();                         // into which fragments, and what these become
    ModelInputs& AddFissileNucleus(const FissileNucleus& nucleus);

    bool operator==(const ModelInputs&) const = default;

private:
    std::vector<double> numbers;
    EvaporationSettings evaporation;    // these three stay at their defaults where no model reads them
    BreakupOptions breakup;
    FusionOptions fusion;
};
