#pragma once

#include "nucdata/compound.h"
#include "ui/dialog.h"

// The radiation length of a material, at first that of the target.
class TRadLengthDlg : public Dialog {
public:
    enum { MaterialButton = 100, Material, Tsai, CompactFit };
    explicit TRadLengthDlg(Host host);

private:
    void ShowResults();

    Compound material;
};
