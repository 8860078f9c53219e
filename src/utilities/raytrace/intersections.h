#pragma once

#include "plotdata/plot.h"

#include <array>

// ".motsec" files of the ray-tracing program MOTER. Each line is one ray at one location: the numbers of both, then
// X (cm), X' (mrad), Y (cm), Y' (mrad), length (cm) and dP/P (%).

struct MOTER_point {
    int ray = 0;
    std::array<double, 6> coordinates = {};    // NoValue where the file has no number
};

struct MOTER_location {
    int number = 0;
    std::vector<MOTER_point> points = {};    // in the order of the file
};

class Array_MOTER_location {
public:
    static constexpr size_t Capacity = 20;

    // The number of lines, or -1: cannot be opened, -2: a line without its two integers, -3: one without its six
    // coordinates, -4: too many locations.
    int ReadFile(const std::string& path);
    MOTER_location* FindLocation(int number);
    int GetRayCount() const { return locations.empty() ? 0 : static_cast<int>(locations[0].points.size()); }
    ValueRange GetRange(int location, int coordinate) const;    // empty when there is no value

    std::vector<MOTER_location> locations;    // as they first appear
};

struct PhaseSpaceAxis {
    int location, coordinate;
};

// Rays counted by one coordinate at one location and another at the same or another one.
struct MOTER_struct_plot {
    int Fill(const Array_MOTER_location& array);    // 1; -1 or -2 without a value for x or y

    PhaseSpaceAxis x, y;
    int n = 51;    // cells each way; the outer ones are centred on the extremes
    ValueRange xRange{-1, 1}, yRange{-1, 1};
    double dx = 0.001, dy = 0.001;
    std::vector<MapCell> cells = {};
};

Plot MakePhaseSpacePlot(const Array_MOTER_location& array, PhaseSpaceAxis x, PhaseSpaceAxis y, const std::string& file);
Plot MakeSixPhaseSpacePlots(const Array_MOTER_location& array, int xLocation, int yLocation, const std::string& file);
