#pragma once

#include "platform/options.h"
#include "ui/dialog.h"

class BLOCK_Kicker;

// What the optimisation of an RF separator scans, and where its log goes.
class T_RFopt_Dlg : public Dialog {
public:
    enum {
        FirstMin = 9203, FirstMax, FirstPoints, WidthMin, WidthMax, WidthPoints, DefaultRanges,
        Protons = 9215, Neutrons, LogName, Browse, Reaction = 9220, PrimaryBeam, TuningMode = 9230, FirstWeight = 9231,
        FirstName = 9281, MakeDefault = 10519
    };
    T_RFopt_Dlg(Host host, const BLOCK_Kicker& block, double largestKick_mm);

private:
    QWidget* RangeBox();
    QWidget* WeightBox();
    QLineEdit* ValueCell(int id, const char* characters, const char* format, double& value);
    void SetDefaultRanges();
    void ShowRanges();
    void CmBrowse();
    void StoreSettings();

    const bool byPhase;
    const double largestKick_mm;
    ScanOptimizationSettings edited;
};

enum { NameRFOptimizationLog = 19058, OptimizeRFSeparatorCommand = 19059 };
BLOCK_Kicker*& RFBlockToOptimize();    // while the command runs
// Scans, writes and shows the log, and opens the four plots.
void CmRFSeparatorOptimization(Host host);
