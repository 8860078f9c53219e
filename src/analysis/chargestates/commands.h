#pragma once

#include "ui/commands.h"

// "Optimum charge state combination", and the statistics of the debugging mode of charge states.
void BindChargeStateCommands(Host host);
