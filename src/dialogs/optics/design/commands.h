#pragma once

#include "ui/commands.h"

// The beam, the lists of the spectrometer, the constraints of the optics fit and the matrix calculator.
void BindDesignCommands(Host host);

// The object name of a modeless window that holds on to blocks, as the physical calculator does: it is closed before
// the user may delete them.
inline constexpr char ClosedByDesign[] = "closed by the spectrometer design";
