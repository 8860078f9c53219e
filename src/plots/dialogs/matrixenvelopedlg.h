#pragma once

#include "ui/dialog.h"

// Which matrix elements are plotted along the line. It is accepted with "Plot", and the choice is then in the options.
class TMatrixEnvelopeDlg : public Dialog {
public:
    enum {
        MakeDefault = 10519,
        Components = 15501,
        AddLRow = 15504,
        Matrices = 15509,
        Dimension = 15516,
        PlotButton = 15520,
        Elements = 15526
    };
    explicit TMatrixEnvelopeDlg(Host host);
};
