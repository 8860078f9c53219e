#pragma once

#include "ui/dialog.h"

// "Calculation of angle on the KOVA3 target"
class T_AOK_DLG : public Dialog {
public:
    enum { Brho = 100, Angle, FirstMagnet = 110, SecondMagnet = 120 };    // + 0 angle, 1 field, 2 current
    explicit T_AOK_DLG(Host host);
    void accept() override { Recalculate(); }

private:
    void Recalculate();
};
