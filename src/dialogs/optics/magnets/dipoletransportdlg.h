#pragma once

#include "dialogs/optics/opticblockdlg.h"

class BLOCK_D;

// Pole faces, fringe field and field indices of a dipole in the notation of TRANSPORT, and the maps that they give.
class TDipoleTransportDlg : public TOpticBlockDlg {
public:
    enum {
        MagnetLine = 3450, HalfGap, K1, K2, EntranceCurvature, EntranceAngle, FieldIndex, SecondIndex, ExitCurvature,
        ExitAngle, SecondOrder, Calculate, UseEntrance, UseExit
    };
    TDipoleTransportDlg(Host host, BLOCK_D& block);

private:
    void UpdateControls() override;
    bool MayAccept() override;
    void CmCalculate();

    BLOCK_D& dipole;
};
