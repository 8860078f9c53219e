#pragma once

#include "beamline/optics/matrix.h"
#include "ui/dialog.h"

// The cells for the six half-widths of a beam, as the dialogs of beams number them.
namespace BeamCells {
enum { Millimetres = 1202, Centimetres = 1203, Size = 1204, Unit = 1210 };

OpticsUnits GetUnits(const Dialog& dialog);
void ShowSize(Dialog& dialog, const BEAM& beam, int coordinate);    // with its unit
}

// "Opt.Beam", the beam that the optics fit works with. It changes on OK only, and is stored in mm.
class TBeamOptimumDlg : public Dialog {
public:
    TBeamOptimumDlg(Host host, BEAM& target);

private:
    void ShowSizes();
    BEAM beam;
};
