#pragma once

#include <QPixmap>

// The levels of the shell model up to 184 nucleons: from the shells of the oscillator by way of the orbitals to the
// levels that the spin-orbit force makes of them.
QPixmap DrawShellScheme();
