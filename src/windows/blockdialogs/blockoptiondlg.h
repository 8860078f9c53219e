#pragma once

#include "ui/dialog.h"

class BLOCK;

// What every block has: its name, its length and, for the scheme, the quadrupoles drawn beside it.
class TBlockOptionDlg : public Dialog {
public:
    enum {
        TypeName = 18620, BlockName = 18610, AutomaticName = 18621, BlockLength = 18612, Beginning = 18615, End = 18616,
        QuadsBefore = 18622, QuadsAfter = 18623, HideBefore = 18624, HideAfter = 18625, FilterRatio = 18627
    };
    TBlockOptionDlg(Host host, BLOCK& block);

private:
    void ApplyName();
    void ShowLengthAndQuads();

    BLOCK& block;
    double length_m;
    std::string quads[2];    // before and after the block, as they were typed
};
