#pragma once

#include "ui/dialog.h"

class BLOCK_Drift;

// How the effective length of a multipole follows from its length. The caller has it calculated.
class TQuadEffLen : public Dialog {
public:
    enum { Equal = 34070, Manual, Calculated, FromFile, Coefficient = 34075 };
    TQuadEffLen(Host host, BLOCK_Drift& block);
};
