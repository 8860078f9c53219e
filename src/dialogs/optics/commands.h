#pragma once

#include "ui/commands.h"

// Tells the panes which dialogs edit the optical blocks.
void BindOpticsDialogs();

void BindOpticsCommands(Host host);    // ideal magnet, optimisation of an RF separator
