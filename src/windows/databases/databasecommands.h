#pragma once

#include "ui/commands.h"

// Binds the databases of nuclides and isomers in the menu.
void BindDatabaseCommands(Host host);
