#pragma once

#include "ui/dialog.h"

// The periodic table; a click on an element chooses it. Elements have the numbers FirstElement + Z, Z = 1 to 100.
class TPTDlg : public Dialog {
public:
    enum { FirstElement = 12600, LastZ = 100 };
    explicit TPTDlg(Host host);
    int ChosenElementZ() const { return result() == Accepted ? chosen : 0; }    // 0: cancelled

private:
    int chosen = 0;
};
