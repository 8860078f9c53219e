#pragma once

#include "plotdata/plot.h"

class G_twinsol;
struct RunMonitor;

// What is found at one position of the line while one of its parameters varies.

std::vector<std::string> ListScanParameters(const G_twinsol& system);    // six for each solenoid in use, and the energy
std::vector<std::string> ListScanQuantities();    // 18 values of the sets, 16 matrix elements, 2 fields

struct TwinsolScan {
    int parameter = 0, quantity = 0;
    int position = 0;    // in ListPositions
};

std::string FindScanObstacle(const G_twinsol& system, const TwinsolScan& scan);    // "" when it can be made
std::optional<Plot> ScanParameter(G_twinsol system, const TwinsolScan& scan, RunMonitor& monitor);
