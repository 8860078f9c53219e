#pragma once

#include "plotdata/chains/plottype.h"

#include <array>

// What the dialogs of plots over the chart of nuclides were last left with in this document.
struct PlotChoices {
    int kind = Axis::Z, axis = Axis::Z;
    int method = 0, parity = 0, dimension = 0;    // 1: a map
    int region = FissionPlotChoice::AllRegions;
    int resultColumn = 3, characteristic = 0;
    bool oddEvenNeutron = false, oddEvenProton = false;
    bool energyDependence = false, residue = false, showFissionChannels = true, oneBarn = false;
    std::array<FissionPlotChoice, 2> fission{};    // by FissionPlotMode
    // By the kind of data.
    std::array<int, 5> difference{}, firstSet{}, secondSet{2, 2, 1, 1, 1}, extrapolate{1, 0, 0, 0, 0}, decayFilter{};
    int source = 0;                                // 1: external

    int GetChainKind() const;    // what is constant along a chain, also where the kind is a sum over it
};
PlotChoices& LastPlotChoices();

// The chains are those of the setting fragment, until the user chooses others beside it.
struct ChainLimits {
    ChainLimits();
    int first, last;
};
ChainLimits& LastChains();
