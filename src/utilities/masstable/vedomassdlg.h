#pragma once

#include "ui/dialog.h"

// Converts a calculated table of even-even nuclei into a file of mass excesses beside it.
class T_VEDOmassDlg : public Dialog {
public:
    enum { Open = 100, View, Clear, FileName, Link, DataRows, CommentLines, AllLines };
    explicit T_VEDOmassDlg(Host host);

private:
    void ShowFile();
    void Convert();

    std::string path;
    bool loaded = false;
};
