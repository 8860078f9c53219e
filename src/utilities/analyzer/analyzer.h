#pragma once

#include "nucdata/proj.h"
#include "plotdata/plot.h"

#include <array>

// Where ions of a beam leave a dipole or an electrostatic deflector, or a drift behind it. The rays are circles in the
// plane of the bend. The centre of the reference circle is the origin; the beam enters at (0, R) along x and bends
// clockwise.

struct AnalyzerSetup {
    static AnalyzerSetup FromExperiment();    // the beam behind target and stripper, and the first dipole

    enum Field { Brho0, B0, Erho0, E0 };      // Tm, T, MJ/C, kV/m
    void FollowGivenField();                  // the other three, for this ion and radius
    bool IsMagnetic() const { return given <= B0; }

    double GetBeamBrho() const;                          // Tm
    double GetBeamErho() const;                          // MJ/C
    double GetErhoSpread(int side) const;                // %, that belongs to +dP/P (1) or -dP/P (-1)

    Cproj projectile;
    double dX_mm = 0, dP_percent = 0;
    double angle_deg = 45, radius_m = 3;
    double drawnHalfWidth_m = 0.1;
    bool useDrift = false;
    double drift_m = 1;
    int given = Brho0;
    double fields[4] = {};
};

struct AnalyzerRay {
    double radius_m = 0, bend_deg = 0;
    cPoint centre{}, exit{}, end{};    // end: of the drift, or the exit again
    double shift_mm = NoValue;         // outwards from the axis; NoValue: it does not get there
};

struct AnalyzerResults {
    double angle_deg;                          // as it was used
    AnalyzerRay rays[3][3];                    // -dP/P, 0, +dP/P by -dX, 0, +dX
    double brhoDispersion = NoValue, erhoDispersion = NoValue;    // mm/%
};

std::optional<AnalyzerResults> TraceAnalyzer(const AnalyzerSetup& setup);    // nothing without a field
Plot MakeAnalyzerPlot(const AnalyzerSetup& setup, const AnalyzerResults& results);
