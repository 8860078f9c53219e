#pragma once

#include "ui/commands.h"

// The block menus of "1D-Plot", the Brho and wedge selection plots, the output over the depth of the target, and the
// results of outside evaporation codes.
//
// The function calculates what is to be plotted if need be: all nuclei, or one that it asks for. It returns how many
// results there are, less than 0 when it has told the user that there are none.
void BindDistributionCommands(Host host, std::function<int(bool allIsotopes)> prepareNuclei);
