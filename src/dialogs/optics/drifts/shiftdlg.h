#pragma once

#include "dialogs/optics/opticblockdlg.h"

class BLOCK_Shift;

// Displaces and tilts the optical axis.
class TShiftDlg : public TOpticBlockDlg {
public:
    enum { Millimetres = 1202, Centimetres, X = 1220, Y, AngleX, AngleY, DegreesX, DegreesY, UnitX, UnitY };
    TShiftDlg(Host host, BLOCK_Shift& block);

private:
    void UpdateControls() override;

    BEAM& shift;
    bool inCentimetres = false;    // on the screen; the block keeps mm
};
