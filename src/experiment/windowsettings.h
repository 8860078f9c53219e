#pragma once

#include "nucdata/compound.h"
#include "platform/options.h"
#include "plotdata/identtext.h"

// Stored settings that only windows read.

// Detector in the focal plane of the MSP-144 spectrometer: channel x1 at b, x2 at b + a.
struct MspFocalScale {
    double a = 0.19, b = 2.23;            // m
    double x1 = 100, x2 = 1000;           // channels
    double xm = 2.4;                      // last position, m
};

constexpr int DecayClassCount = 19;

struct WindowSettings {
    WindowSettings();

    IdentTextOptions identText;           // of new plots
    Colour chartBackground{238, 238, 238};    // known nuclei under the cells of a plot
    // Cells, element names and results in the chart of nuclides, by decay class.
    Colour decayBackground[DecayClassCount], decayFont[DecayClassCount], decayLabel[DecayClassCount];
    MspFocalScale mspFocalScale;
    Compound mspDetectorMaterial;
    // Materials of the calculators.
    Compound calculatorRange, goodiesLoss, goodiesRange;
};

WindowSettings& WindowOptions();
