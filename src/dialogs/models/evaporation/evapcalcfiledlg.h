#pragma once

#include "evaporation/initialsetstatistics.h"
#include "ui/dialog.h"

// The file of excited nuclei with which the evaporation calculator begins, Paths().evaporationInitialFile. Accepted:
// calculate. A file chosen here stays chosen after "Quit" too.
class TEvapCalcFileDlg : public Dialog {
public:
    enum {
        FileName = 1644, Browse, View = 5965, Plot2D = 5864, Count = 18652, Sum = 18654, Rename, Problem
    };

    TEvapCalcFileDlg(Host host, InitialSetStatistics& statistics);

private:
    void ReadStatistics();
    void CmBrowse();

    InitialSetStatistics& statistics;
    bool fileRead = false;
};

std::string GetInitialSetPath();    // of that file, absolute

// Whether the calculator names its output files after the initial set.
bool& RenameEvaporationOutput();
