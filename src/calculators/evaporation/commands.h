#pragma once

#include "ui/commands.h"

// The evaporation calculator, and the pick-up model that makes initial sets for it.
void BindEvaporationCalculators(Host host);
