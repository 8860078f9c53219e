#pragma once

#include "ui/commands.h"

// The user's cross sections: their table, and their file.
void BindCrossSectionCommands(Host host);
