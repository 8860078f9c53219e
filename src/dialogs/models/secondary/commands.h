#pragma once

#include "ui/commands.h"

// Secondary reactions in the target, and the production of fragments in materials behind it. prepareNuclei calculates the
// setting fragment where there are no results; below 0: nothing arrives.
void BindSecondaryCommands(Host host, std::function<int(bool allIsotopes)> prepareNuclei);
