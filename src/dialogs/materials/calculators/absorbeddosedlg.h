#pragma once

#include "ui/dialog.h"

class Compound;

// The dose that the beam leaves in the spot on a layer, from the power lost there.
class TAbsorbedDoseDlg : public Dialog {
public:
    enum {
        Gaussian = 9516, Ellipse, Rectangle, FirstSize = 9560, SecondSize, Area, FirstLabel, SecondLabel, AreaLabel,
        Exposure = 7360, Dose = 7361, GaussianGroup = 7375, Sigma = 9574, BeamPercent = 9507, InteractionArea = 9506
    };
    TAbsorbedDoseDlg(Host host, const Compound& material, double power_kW);

private:
    void Compute();

    const Compound& material;
    const double power_kW;
    const double x_mm, y_mm;    // half sizes of the beam
    double sigma_mm;
};
