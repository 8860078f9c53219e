#pragma once

#include "ui/commands.h"

// Secondary reactions in the target, and the production of fragments in materials behind it.
void BindSecondaryCommands(Host host);
