#pragma once

#include "windows/choosers/datafiledlg.h"

// Converts a calculated table of even-even nuclei into a file of mass excesses beside it.
class T_VEDOmassDlg : public DataFileDialog {
public:
    enum { Link = 104, DataRows, CommentLines, AllLines };
    explicit T_VEDOmassDlg(Host host);

private:
    void Take(const std::string& chosen) override;
    void ShowFacts() override;
    void Convert();

    bool loaded = !path.empty();    // the file has rows of data, or was converted before
};
