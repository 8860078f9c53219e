#pragma once

#include "ui/commands.h"

// The dialogs of fission for those of the mechanisms and for the set-up pane; the plot of electromagnetic excitation.
void BindFissionCommands(Host host);
