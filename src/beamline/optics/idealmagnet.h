#pragma once

class OPTICAL_MATRIX;
struct SecondOrderMap;

// An ideal magnet or electrostatic dipole: from its size and fields to the strengths of the matrix theory.
struct IdealMagnetParams {
    enum Type { Dipole = 0, Quadrupole = 1, Sextupole = 2, Electrostatic = 3 };
    enum Flag { BadAperture = 1, BadBrho = 2, BadField = 4, BadLength = 8, BadAngle = 16, BadN = 32, BadBeta = 64 };
    enum Electrodes { Cylindrical = 0, Spherical = 1, Toroidal = 2 };

    double length = 1;              // of the central trajectory, m
    int secondOrder = 1;            // second-order elements are wanted
    double n = 0;                   // first-order field index
    double beta = 0;                // second-order field index
    double angle = 19.0854;         // degrees
    double aperture = 10;           // half-aperture, cm
    double poleField = 10;          // kG
    double brho = 3.336;            // Tm
    int flags = 0;                  // what was out of range and has been replaced
    double radius = 0;              // m
    double h = 0;                   // curvature, 1/m
    double kx2 = 0, ky2 = 0;        // focusing strengths, 1/m2
    double ks = 0;                  // a hundredth of the sextupole strength
    double verticalRadius = 1e14;   // second radius of electrodes, m
    double electrodeRadius = 1;     // m
    int electrodeKind = Cylindrical;
    int verticalPlane = 0;          // deflects vertically
    double p = 0;                   // v/c of the selected ion

    IdealMagnetParams() { SetType(Dipole); }
    void Init() { *this = {}; }
    int SetType(int newType);       // derives the strengths; returns the flags
    int GetType() const { return type; }
    double GetSextupoleStrength() const { return 100 * ks; }    // B / (a^2 Brho), 1/m3
    // Of a magnet, in cm, mrad and %. Only a bending magnet has curvature and dispersion.
    void CalcMatrix(OPTICAL_MATRIX& first, SecondOrderMap& second) const;

private:
    int type = Dipole;
};
