#pragma once

#include "ui/dialog.h"

struct GammaDetector;

enum { OpenGammaDetector = 29911 };
void BindGammaDetector(Host host);

// The efficiency with which the gamma rays of implanted isomers are seen. It edits the record of the program live;
// Cancel takes all back.
class TGammaDetector : public Dialog {
public:
    enum {
        UseGeometry = 18840, UseEnergy = 18841,
        Computed = 18801, Area = 18805, Distance, Geometrical,    // radio buttons from Computed on, in this order
        Coefficients = 18810, Threshold = 18820, Gate = 18824, Delay = 18825, GammasPerFragment = 18833,
        Energy = 18832, Total = 18827, EfficiencyPlot = 18821, MakeDefault = 10519
    };
    explicit TGammaDetector(Host host);

private:
    QLineEdit* LiveCell(int id, const char* characters, const char* format, double& value);
    bool IsSound(int first, int last) const;    // these cells hold numbers
    void Update();

    GammaDetector& detector;
};
