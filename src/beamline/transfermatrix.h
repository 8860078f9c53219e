#pragma once

class OPTICAL_MATRIX;
struct SecondOrderMap;

// The map of one field region by the matrix theory of K. L. Brown (SLAC-75, 1982). Lengths in m.
struct FieldRegion {
    // Bend has the second order of a bending magnet with field index and beta, also for a quadrupole with sextupole,
    // which is taken as a bend of vanishing curvature.
    enum Type { Bend = 0, Multipole = 1, Sextupole = 2, FirstOrder = 3 };

    int type = Bend;
    double n = 0;                // field: B(x) = B0 (1 - n h x + beta h^2 x^2)
    double beta = 0;
    double kx2 = 0, ky2 = 0;     // focusing strengths, 1/m2; negative: defocusing
    double ks = 0;               // sextupole strength / 100, 1/m3
    double length = 0;
    double h = 0;                // curvature, 1/m
};

// In cm, mrad and % with convert, otherwise in m, rad and momentum fraction. Without secondOrder second is left alone.
void BuildMultipoleMatrix(const FieldRegion& region, bool secondOrder, OPTICAL_MATRIX& first, SecondOrderMap& second,
                          bool convert = true);
