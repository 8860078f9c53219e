#pragma once

// Maps of single field regions. Lengths in m; the maps are in m, rad and momentum fraction until they are converted.

class OPTICAL_MATRIX;
struct IdealMagnetParams;
struct SecondOrderMap;

// One plane with the focusing strength k2 (1/m2, negative: defocusing) over the length s.
struct PlaneOptics {
    double C, S;      // ray that starts with position 1, with slope 1
    double intS;      // integral of S, (1 - C) / k2
    double intIntS;   // integral of that, (s - S) / k2

    PlaneOptics(double k2, double s);
};

// The first order of a region that focuses in both planes and bends in x.
// bend: curvature that a momentum deviation of 1 sees, 1/m.
void FillFieldMatrix(double kx2, double ky2, double bend, double length, OPTICAL_MATRIX& first);

// The second order that collects along such a region. drive[i] holds the quadratic terms of the equation of motion of the
// coordinate i, per m, for i = x, a, y, b.
void FillSecondOrder(double kx2, double ky2, double bend, double length, const SecondOrderMap& drive,
                     SecondOrderMap& second);

// The same element bent to the other side: x and a change their sign.
void MirrorX(OPTICAL_MATRIX& first, SecondOrderMap& second);

// Turns the element by 90 degrees: x and a change places with y and b.
void ExchangePlanes(OPTICAL_MATRIX& first, SecondOrderMap& second);

// A magnetic field region by the matrix theory of K. L. Brown (SLAC-75, 1982).
struct FieldRegion {
    // A quadrupole with sextupole is taken as a bend of vanishing curvature.
    enum Type { Bend = 0, Multipole = 1, Sextupole = 2, FirstOrder = 3 };

    int type = Bend;
    double n = 0, beta = 0;      // field B(x) = B0 (1 - n h x + beta h^2 x^2)
    double kx2 = 0, ky2 = 0;     // focusing strengths, 1/m2
    double ks = 0;               // sextupole strength / 100, 1/m3
    double length = 0;
    double h = 0;                // curvature, 1/m
};

// In cm, mrad and % with convert. Without secondOrder the second order is left alone.
void BuildMultipoleMatrix(const FieldRegion& region, bool secondOrder, OPTICAL_MATRIX& first, SecondOrderMap& second,
                          bool convert = true);

// An electrostatic dipole with cylindrical, spherical or toroidal plates, in cm, mrad and %. An ion changes its energy with
// the potential at which it enters.
void BuildElectrostaticMatrix(const IdealMagnetParams& dipole, OPTICAL_MATRIX& first, SecondOrderMap& second);
