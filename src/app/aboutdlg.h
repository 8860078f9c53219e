#pragma once

#include "ui/dialog.h"

// Name and version of the program.
struct TAboutDlg : Dialog {
    explicit TAboutDlg(Host host);
};
