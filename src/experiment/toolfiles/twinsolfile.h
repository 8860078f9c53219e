#pragma once

#include "beamline/optics/solenoid.h"

#include <string>

// What the TwinSol utility keeps in a ".twnsl" file. The dialog of a solenoid block hands its tuning over in one.

struct TwinsolPlotOptions {
    bool sets[3] = {false, true, true};    // beam sigmas, ray values, ray trace
    bool scratchFileData = false;
    int coordinate = 0;                    // of the first pane: X, T, Y, P, R, A
};

struct TwinsolSettings {
    TwinsolSettings();    // with the beam and the ray that the utility starts with

    G_twinsol system;
    TwinsolPlotOptions plot;
};

// "" or why the file is refused; then nothing changes.
std::string ReadTwinsolSettings(const std::string& path, TwinsolSettings& settings);
bool WriteTwinsolSettings(const std::string& path, TwinsolSettings settings);
