#pragma once

#include "analysis/montecarlo/quantitychooser.h"

// One gate of the Monte Carlo transmission: its logic, its quantity and its window.
class TGateDlg : public Dialog {
public:
    enum { Absent = 8341, And, Not, First = 8350, Second = 8351, Unit };
    TGateDlg(Host host, o_gate& gate);

private:
    void UpdateControls();

    QuantityChooser chooser;
};
