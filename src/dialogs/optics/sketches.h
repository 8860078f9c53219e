#pragma once

// Drawings that tell what the cells of a dialog mean.

class QPixmap;
class QWidget;

enum class Sketch { BendingMagnet, Quadrupole, Sextupole, RFSeparator, RFBuncher, Catcher };
QWidget* MakeSketch(Sketch subject);    // it grows with the font

QPixmap DrawDeflectorScheme();
QPixmap DrawTwinsolScheme();
