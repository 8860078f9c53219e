#pragma once

#include "ui/commands.h"

// The beam, the lists of the spectrometer, the constraints of the optics fit and the matrix calculator.
void BindDesignCommands(Host host);
