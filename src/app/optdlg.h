#pragma once

#include "ui/dialog.h"

// Preferences: what the program does by itself, as far as it is no physics.
class TOptDlg : public Dialog {
public:
    enum {
        Display1 = 640, Display2 = 641, Fit = 642, CsFile = 643, NoCharges = 644, WithCharges = 645, Threshold = 648,
        DumpDistributions = 649, DebugOptimization = 650, ShowTime = 651, PointsWith = 1638, PointsWithout = 1639,
        PointsWedge = 1642, Configuration = 1644, BrowseConfiguration = 1645, CheckConfigurations = 1646, CheckOptions = 1647,
        OptionsFile = 1650, BrowseOptions = 1651, Scheme = 3673, SchemeButton = 3674, SmoothEdges = 3680, SharpEdges = 3681,
        BeamScattering = 5650, Animation = 5651, NavigationMap = 5655, Sound = 5656, HoldAngles = 5659, MakeDefault = 5663,
        ShowFitBlocks = 5664, CsSettings = 5665, TuningValue = 5671, PlotOptions = 5964, Writable = 8670,
        UserDirectory = 8671, ProgramDirectory = 8672, TargetOptions = 12401
    };
    explicit TOptDlg(Host host);

private:
    QWidget* FilesGroup();
    QWidget* AccuracyGroup();
    QWidget* CalculationGroup();
    QWidget* DisplayGroup();
    void Browse(int label, std::string& file, const std::string& folder, const char* filter);
    void StoreAll();

    std::string configuration, options;
};
