#pragma once

#include <string>

// What the models of fragmentation give for the setting fragment, side by side. Velocities are over that of the beam,
// widths in MeV/c.

struct MomentumWidth {
    double rest = 0;          // in the frame of the projectile
    double laboratory = 0;    // with the Lorentz factor
};
MomentumWidth GetSettingFragmentWidth(int method);    // with the corrections of the options

struct ModelComparison {
    ModelComparison();    // with the present options

    double borrel, rami, morrissey, convolutionPeak;
    double ramiMass, ramiSurface_MeV;    // of the fragment or its prefragment
    MomentumWidth widths[4];             // by WidthMethod

    // By the methods that the options choose.
    double mean, peak;
    double correctedCoefficient;         // of the width; NoValue without a correction
    double perpendicularWidth;
};

// The setting fragment as product of a two-body reaction on the first element of the target, at the angle of the beam.
// Where nothing could remain beside it: elastic scattering.
struct TwoBodyComparison {
    TwoBodyComparison();

    double ratio;    // 0: impossible
    double angle_deg;
    double centreOfMassRatio;
};

// The Gaussian with which the convolution model is compared: that of the options, or Morrissey's where they choose the
// convolution itself.
struct GaussianModel {
    GaussianModel();

    int velocityMethod, widthMethod;
    double P0;                  // MeV/c of the fragment at the velocity of the beam
    double ratio;
    double coefficient;         // corrected; NoValue for Friedman's width
    double width, uncorrectedWidth;    // with the Lorentz factor
};

// The table of a ".velocity" file: three pairs of models, and the convolution with each of its separation energies.
std::string MakeMomentumCharacteristics();
