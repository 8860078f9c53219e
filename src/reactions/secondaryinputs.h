#pragma once

#include <vector>

#include "platform/options.h"

class Compound;

// All that the coefficients of secondary reactions depend on, but for the thickness of the target: the filters, the
// model of the secondary reactions, and whatever makes the primary cross sections of the present mechanism.
struct SecondaryInputs {
    explicit SecondaryInputs(const Compound& target);
    bool operator==(const SecondaryInputs&) const = default;

private:
    template <class... Numbers> void Add(Numbers... more) { (numbers.push_back(static_cast<double>(more)), ...); }
    void AddFission();

    std::vector<double> numbers;
    EvaporationSettings evaporation;    // these three stay at their defaults where no model reads them
    BreakupOptions breakup;
    FusionOptions fusion;
};
