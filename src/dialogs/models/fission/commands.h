#pragma once

#include "ui/commands.h"

// The dialog of abrasion-fission for the set-up pane, and the plot of electromagnetic excitation.
void BindFissionCommands(Host host);
