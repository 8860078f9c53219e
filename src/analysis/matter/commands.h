#pragma once

#include "ui/commands.h"

// The plots of range, stopping power, equilibrium thickness, scattering and velocity.
void BindMatterPlotCommands(Host host);
