#pragma once

#include "studies/scans/scanchoices.h"
#include "windows/choosers/cnsdlg.h"

// The nucleus of a scan or an optimisation, and its other inputs.

class TCNscanDlg : public TCN2Dlg {
public:
    enum {
        FirstCorner = 7170, SecondCorner = 7171, ZMin = 7172, NMin = 7173, ZMax = 7174, NMax = 7175, Background = 7176,
        PrimaryBeam = 7177, Min = 9666, Max = 9667
    };
    // With a background, OK also makes its rectangle the area that "Previous calculated area" calculates.
    TCNscanDlg(Host host, Creglage& fragment, BrhoScanSettings& settings);

private:
    void ShowRectangle();
    void CmBackground();
    void ChooseCorner(Celement& corner);

    Celement corners[2], lowest, highest;
};

class TCNpresureDlg : public TCN2Dlg {
public:
    enum { Separator = 5694, Min = 9666, Max = 9667 };
    TCNpresureDlg(Host host, Creglage& fragment, GasPressureScanRange& range);
};

class TCNoptimalDlg : public TCN2Dlg {
public:
    enum { SecondaryReactions = 9664, Fixed = 9668, EnergyDependent = 9669, ChargeSearch = 9670, TargetOptions = 9671 };
    TCNoptimalDlg(Host host, Creglage& fragment, const std::string& title, OptimalTargetChoice& choice);

private:
    void CmChargeOptimisation();
};

// These dialogs on CurrentNucleus(), again after every pick on the chart. False: cancelled.
bool ChooseScanDialog(Host host, BrhoScanSettings& settings);    // begins with the setting fragment
bool ChoosePressureScanDialog(Host host, GasPressureScanRange& range);
bool ChooseOptimalChargeDialog(Host host, const std::string& title, OptimalTargetChoice& choice);
