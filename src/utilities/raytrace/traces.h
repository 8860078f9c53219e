#pragma once

#include "plotdata/plot.h"

#include <array>

// ".motrace" files of the ray-tracing program MOTER: rays point by point with the field along them, in the units of
// that program. Lines that begin with "!" are comments, blocks of the line, or turns of the frame about the axis.

struct MOTER_TraceRay {
    enum Raw { Time, S, X, BX, Y, BY, Z, BZ, T, P, BT, VZ, RawCount };

    // The curves against "Time", in the frame that the ray started in. With modify, fields and angles are put on even
    // steps and smoothed over this width, and the fields get derivatives; otherwise those are 0.
    void BuildCurves(bool modify, double smoothingWidth);

    int rayNumber = 0;
    std::array<std::vector<double>, RawCount> raw = {};    // NoValue where a line has no number
    std::vector<size_t> rotations = {};                    // points before which the frame turns by 180 degrees
    std::vector<Curve> trajectory = {};                    // X, T, Y, P, Z, VZ
    std::vector<Curve> field = {};                         // BX, BY, BZ, their derivatives, BT, its derivative, BXYZ
};

struct MOTER_block {
    int id = -1, kind = 0;
    double param1 = 0, blockStart = 0, blockEnd = 0, param4 = 0, halfApertureX = 0, halfApertureY = 0;
    std::string name;
};

struct MoterTrace {
    int ReadTraceFile(const std::string& path);    // 1; -1: cannot be opened, -2: no ray
    size_t GetMostPoints() const;

    std::vector<MOTER_TraceRay> rays;
    std::vector<MOTER_block> blocks;
};

// Of all rays (selection 0) or of one, from 1. The last two need BuildCurves.
Plot MakeDebugTracePlot(const MoterTrace& trace, int selection, const std::string& file);
Plot MakeFieldPlots(const MoterTrace& trace, int selection, const std::string& file, bool modified,
                    double smoothingWidth);
Plot MakeTrajectoryPlots(const MoterTrace& trace, int selection, const std::string& file);
