#pragma once

// What the nucleus dialogs of the scans ask for.

struct BrhoScanSettings {
    double brhoMin_Tm = 1, brhoMax_Tm = 5;
    int Z1 = 0, N1 = 0, Z2 = 0, N2 = 0;    // opposite corners of the rectangle of background nuclei
    bool background = false;
    bool primaryBeam = false;              // the beam is background also when it lies outside the rectangle
};

struct GasPressureScanRange {
    double min_Torr = 0.1, max_Torr = 10;
    int separator = 0;                     // among the enabled gas-filled separators; -1: there is none
};

struct OptimalTargetChoice {
    bool secondaryReactions = false;
    bool energyDependent = false;          // cross sections
    bool energyDependenceOffered = true;   // given
    bool chargeSearchOffered = true;       // given
    bool chargeSearch = false;             // look for the best combination of charge states as well
};
