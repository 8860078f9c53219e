#pragma once

#include "ui/commands.h"

// The commands for target and stripper, and the dialogs of wedges, materials and Faraday cups.
void BindMaterialDialogs(Host host);
