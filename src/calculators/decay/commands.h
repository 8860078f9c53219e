#pragma once

#include "ui/commands.h"

// The calculators of half-lives and the dialogs of the map of isotopes.
void BindDecayCalculators(Host host);
