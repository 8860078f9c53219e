#pragma once

#include "plotdata/plot.h"

class BLOCK;
class BLOCK_Compound;
class BLOCK_Wedge;
struct RunMonitor;

// Which degrader, and which wedge, stop most of the setting fragment in a gas cell. All of it leaves the set-up and
// the stored rates as they were.

struct RangeOptimSettings {
    int varyAngle = 1;          // 0: the thickness along the beam varies, 1: the tilt, at the same normal thickness
    bool autoTune = true;       // the blocks between degrader and stopper follow the fragment
    int twoDimensional = 0;     // 1: the angle of the wedge varies too
    int steps = 180, wedgeSteps = 15;
    double thicknessMin = 0, thicknessMax = 0;    // in the unit of the degrader
    unsigned degrader = 0;                        // the identity of that block
    int unit = 0;
    double angleMin = 0, angleMax = 45;           // degrees
    double wedgeMin = -5, wedgeMax = 5;           // mrad

    ValueRange GetRange() const;         // of what varies, in order
    ValueRange GetWedgeRange() const;
};
RangeOptimSettings& RememberedRangeSettings();    // of this document

struct GasCellLine {
    BLOCK_Compound* degrader = nullptr;
    BLOCK_Compound* stopper = nullptr;    // behind it
    BLOCK_Wedge* wedge = nullptr;
};

std::vector<BLOCK*> ListTunedBlocks(const GasCellLine& line);    // between degrader and stopper

// Thicknesses in the unit of the degrader, along the beam.
struct DegraderFigures {
    double intensity_pps = 0;        // that arrives at it
    double fullStop = 0;             // stops the fragment
    double backward = NoValue;       // lets it come to rest in the middle of the stopper
};
DegraderFigures CalcDegraderFigures(const GasCellLine& line);

// Nothing when the user stops them.
std::optional<Plot> Scan1D(const GasCellLine& line, const RangeOptimSettings& settings, RunMonitor& monitor);
std::optional<Plot> Scan2D(const GasCellLine& line, const RangeOptimSettings& settings, RunMonitor& monitor);
