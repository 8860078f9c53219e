#pragma once

#include "ui/dialog.h"

class BLOCK;

// Where the blocks of another file go: behind the chosen one.
class TAppendDlg : public Dialog {
public:
    enum { Place = 8751 };
    TAppendDlg(Host host, BLOCK*& after);
};
