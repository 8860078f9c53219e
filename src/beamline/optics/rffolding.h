#pragma once

// Flight times that the RF of the accelerator starts are known only within its period.
struct RfFolding {
    static RfFolding OfBeam();    // with the shift and the divider of the plot options

    double period_ns = 0;    // 0: a detector starts the time
    double shift_ns = 0;
    int periods = 1;         // in each of them every nucleus appears
    double Fold(double time_ns, int period) const;
};
