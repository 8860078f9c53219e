#pragma once

// Degraders of free shape. A narrow slit in front of the wedge lets through the ions of one place after the other;
// there the thickness is sought with which they arrive where the central ones do, or with their energy.
//
// All functions take a shape whose grid is built, and leave the line as it was.

#include "beamline/blocks/block_wedge.h"
#include "transport/degrader/degraderprobe.h"

#include <vector>

struct RunMonitor;

// What a shape does at each of its points to the beam at data.targetBlock.
struct ShapeResults {
    struct Point {
        double x_mm = 0;
        double thickness_mm = 0;    // as found, so it may be negative
        double angle_mrad = 0;
        BeamAtBlock beam;
    };
    enum Failure {
        None,
        NothingOnAxis,    // the central trajectory is not transmitted
        TooFewPoints,     // fewer than three lie between the slits and are transmitted
        NoEffect          // what is aimed at does not depend on the thickness
    };

    Failure failure = None;    // then there are no points
    std::vector<Point> points;
    BeamAtBlock centre;        // of the central trajectory
    bool transported = true;   // else all points have the beam of the centre

    bool HasNegativeThickness() const;
    double AngleAtZero() const;    // mrad, NoValue without points
};

// Finds the achromatic or monochromatic shape. Beyond the slits it goes on straight. After a failure the shape is
// untouched.
ShapeResults SearchCustomShape(CurvedProfileBase& shape, const BLOCK_Wedge_Dlg& data, ProfileAim aim,
                               RunMonitor& monitor);

// For a shape as it stands.
ShapeResults TraceCustomShape(const CurvedProfileBase& shape, const BLOCK_Wedge_Dlg& data, bool transport,
                              RunMonitor& monitor);

// False when the polynomial is negative somewhere; the shape has no thickness there.
bool FillPolynomialShape(CurvedProfileBase& shape, const WedgeAngles& polynomial);

struct ShapeFit {
    std::string problem;    // "" when the fit was made
    std::vector<std::string> report;
};
// The coefficients up to the order of the polynomial, from the thickness between two positions.
ShapeFit FitCustomShape(const CurvedProfileBase& shape, double left_mm, double right_mm, WedgeAngles& polynomial);
