#pragma once

#include "ui/dialog.h"

// How long a calculation of many nuclei took. Modeless.
class TExpTimeDlg : public Dialog {
public:
    enum { Clock = 11474, Seconds = 11475 };
    TExpTimeDlg(Host host, int seconds);
};
