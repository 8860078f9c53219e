#pragma once

#include "nucdata/reglage.h"
#include "studies/scans/scanchoices.h"
#include "studies/scans/scantable.h"

// A fragment in a gas-filled separator against the pressure of the gas, with the line tuned anew at every pressure.

class BLOCK_GFS;
struct RunMonitor;

struct PressureScan {
    // Widths are rms; momenta in MeV/c, the rate in pps, positions in mm.
    enum Quantity { Charge, ChargeWidth, Momentum, MomentumWidth, Rate, XWidth, YWidth, QuantityCount };
    ScanTable table;    // against Torr, in equal ratios
    bool stopped = false;
    Plot plot;
};

BLOCK_GFS* FindGasFilledSeparator(int index);    // among the enabled ones, from 0; null when there is none
void RepairRange(GasPressureScanRange& range);
PressureScan ScanGasPressure(const Creglage& fragment, BLOCK_GFS& separator, const GasPressureScanRange& range,
                             RunMonitor& monitor);
