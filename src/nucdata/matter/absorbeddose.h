#pragma once

class Compound;
class Cproj;

// What the primary beam leaves in a layer.

double CalcDepositedPower(const Cproj& beam, const Compound& layer);    // kW

// The part of a layer for which a dose is told.
struct BeamSpot {
    double area_mm2 = 0;
    double fraction = 1;    // of the beam, inside the area

    static BeamSpot Gaussian(double sigma_mm, double fraction);    // the circle that holds this fraction
    static BeamSpot Ellipse(double halfWidth_mm, double halfHeight_mm);
    static BeamSpot Rectangle(double halfWidth_mm, double halfHeight_mm);
};

// Gray; NoValue without a spot or a thickness.
double CalcAbsorbedDose(const Compound& layer, double power_kW, const BeamSpot& spot, double time_h);
