#pragma once

#include "ui/commands.h"

// "Monte Carlo calculation of transmission": an entry for the stripper and for each block behind it.
void BindMonteCarloCommands(Host host);
