#pragma once

#include "ui/commands.h"

// The menu entries of the production mechanism, the evaporation, the excitation energy and the fission barrier.
void BindMechanismCommands(Host host);
