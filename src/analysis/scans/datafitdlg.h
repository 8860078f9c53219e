#pragma once

#include "studies/scans/ablationfit.h"
#include "ui/dialog.h"

// The grid, the weights and the nuclei of the fit of abrasion-ablation to the user's cross sections.
class TDataFitDlg : public Dialog {
public:
    enum {
        Change = 8750, LocalLine = 8751, Energy = 8755, Sigma = 8760,    // minimum, maximum, points
        Weight = 8765, Correct = 8769, LogName = 8772, BrowseLog = 8773, StatisticsName = 8774, BrowseStatistics = 8775,
        Error = 8780, LastZ = 8781, MakeDefault = 10519
    };
    TDataFitDlg(Host host, AblationFitNuclei& nuclei);

private:
    Row AxisRow(int id, const char* name, double& low, double& high, int& points);
    void CmChange();
    void ShowTexts();

    AblationFitNuclei& nuclei;
};
