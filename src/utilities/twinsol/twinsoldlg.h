#pragma once

#include "experiment/toolfiles/keytable.h"
#include "experiment/toolfiles/twinsolfile.h"
#include "utilities/tooldialog.h"
#include "utilities/twinsol/twinsolcalc.h"
#include "utilities/twinsol/twinsolscan.h"

// "TwinSol": up to three solenoids and an absorber, apart from the experiment. It opens on Paths().twinsolFile.
class TTwinsolDlg : public ToolDialog {
public:
    enum {
        UseSolenoid = 100, SolenoidGroup = 103, SolenoidSettings = 106, SolenoidMatrix = 109, CellLength = 112,
        Field = 115,                                     // + solenoid
        Antiparallel = 120, Parallel, UseAbsorber, SoftEdge, SystemMatrix, Scheme, TotalLength, Distance, Step,
        AbsorberGroup, AbsorberSettings, AbsorberText, AbsorberPosition, ChargeBehind,
        ChooseProjectile, IonText, Momentum,
        Sigma = 140, InitialRay = 146,                   // + coordinate
        Result = 160,                                    // + 6 x set + coordinate
        TrackPosition = 180, TrackZ, Energy, FlightTime, MatrixAtPosition,
        FileName, SaveAs, Load, SaveAndExit,
        PlotSet = 190,                                   // + set
        ScratchFileData = 193, Coordinate, Calculate, PlotSets, Quantity, Parameter, ScanPosition, ScanZ, Scan
    };
    explicit TTwinsolDlg(Host host);

private:
    QWidget* SettingsBox();
    QWidget* SolenoidBox(int i);
    QWidget* AbsorberBox();
    QWidget* BeamBox();
    QWidget* TrackingBox();
    QWidget* PlotBox();
    QWidget* ScanBox();
    QWidget* FilesBox();

    void ShowSettings();    // all cells, after a file was read
    SettingsFile GetFile();
    void FillPositionLists();
    void UpdateDisplay();
    void ShowResults(double z_m);

    bool Refuse(const std::string& obstacle);    // true: there is one, and the user was told
    void CmCalculate();
    void CmPlot();
    void CmScanParameter();
    void CmSolenoidMatrix(int i);
    void ShowGlobalMatrix(double z_m);

    TwinsolSettings settings;
    G_twinsol& system = settings.system;
    std::optional<TwinsolResults> results;    // while they match the system
    int trackPosition = 100;                  // beyond the list: its last item
    TwinsolScan scan{.position = 100};
    const Act changed = [this] {
        results.reset();
        UpdateDisplay();
    };
};
