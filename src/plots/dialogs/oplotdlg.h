#pragma once

#include "ui/dialog.h"

class BLOCK;

// "Plot Options": all settings that the plots of distributions, of identification and of rays read.
class TOplotDlg : public Dialog {
public:
    enum {
        TimeResolution = 3651, XResolution = 3653, YResolution, BrhoBlock = 5660, WedgeBlock,
        DeltaE = 7020, AcquisitionStart, TofStart, TofStop, Distributions, Threshold,
        Pixels = 7031, Compression, TofShift, RfDivider, TransmissionPixels,
        ChargeStates = 7042, Reactions = 7047, YieldGate = 7052, UseYieldGate,
        DeltaE2 = 7081, XDetector, YDetector, X2Detector,
        DefectInPercent = 8634, DefectInMicron, DefectMicron, DefectPercent, MakeDefault, TkeCalibration = 8640,
        EnergyInPercent = 8642, EnergyInMeV, EnergyPercent, EnergyMeV, TkeDetector, OneIsotope,
        UpperRate = 17204, TurnTitleOnPaper, TurnTitleOnScreen = 17209
    };
    static constexpr int Command = 18900;
    explicit TOplotDlg(Host host);

private:
    Row BlockRow(int id, const char* label, const std::vector<BLOCK*>& blocks, std::string& reference);
    Row SizeRow(int id, const char* label, const char* unit, const char* format, double& value);    // not negative
    Row PixelRow(int id, int& pixels);
    QLayout* DistributionRows();
    QLayout* DetectorRows();
    QLayout* ResolutionRows();
    void FollowChoices();
};

void BindPlotOptions(Host host);
