#pragma once

#include "ui/commands.h"

// Tells the panes which dialogs edit the optical blocks, and binds the commands that go with them.
void BindOpticsDialogs(Host host);
