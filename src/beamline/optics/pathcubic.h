#pragma once

// The path of a ray inside a block, in one plane: the cubic that meets position (mm) and slope at both ends.
struct PathCubic {
    // overturned: the block stands for more than half an oscillation.
    PathCubic(double length_mm, double x0, double slope0, double x1, double slope1, bool overturned)
    {
        if (overturned) slope0 = -slope0, slope1 = -slope1;
        const double L = length_mm, h = (x1 - x0 - L * slope0) / (L * L);
        const double c3 = 2 * ((slope1 - slope0) / (2 * L) - h) / L;
        c[0] = x0, c[1] = slope0, c[2] = h - L * c3, c[3] = c3;
    }
    double Position(double s_mm) const { return c[0] + s_mm * (c[1] + s_mm * (c[2] + s_mm * c[3])); }
    double Slope(double s_mm) const { return c[1] + s_mm * (2 * c[2] + s_mm * 3 * c[3]); }

    double c[4];
};
