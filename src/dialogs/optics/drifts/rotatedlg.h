#pragma once

#include "dialogs/optics/opticblockdlg.h"

class BLOCK_Rotate;

// Turns the beam about its axis.
class TRotateDlg : public TOpticBlockDlg {
public:
    enum { Angle = 18619 };
    TRotateDlg(Host host, BLOCK_Rotate& block);

private:
    bool CmOpticalMatrix() override;
};
