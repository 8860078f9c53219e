#pragma once

#include "ui/commands.h"

// Binds the commands of the set-up utilities.
void BindSetupTools(Host host);

// For a program that was started on a result file of the ray tracing: shows it. True: the user wants to end there.
bool ShowTracedRaysAtStart(Host host);
