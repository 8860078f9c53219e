#pragma once

#include "ui/commands.h"

#include <string>

// Which rigidity, gas pressure, target and wedge are best? These commands vary the set-up, show the answer and give the
// set-up back. documentName answers "" while the document has none.
void BindScanCommands(Host host, std::function<std::string()> documentName);
