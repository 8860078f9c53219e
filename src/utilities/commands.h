#pragma once

#include "ui/commands.h"

// Binds the commands of the stand-alone tools.
void BindUtilities(Host host);
