#pragma once

#include "ui/dialog.h"

// Name and version of the program.
struct TAboutDlg : Dialog {
    explicit TAboutDlg(Host host);
    void Greet();    // at the start: goes away by itself and takes no key from the main window
};
