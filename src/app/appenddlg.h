#pragma once

#include "app/documentcommands.h"
#include "ui/dialog.h"

// Which blocks of another file join the line, and where.
class TAppendDlg : public Dialog {
public:
    enum { Place = 8751, Wanted };
    TAppendDlg(Host host, const std::vector<std::string>& offered, DocumentCommands::Appended& choice);
};
