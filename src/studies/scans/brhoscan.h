#pragma once

#include "nucdata/reglage.h"
#include "platform/novalue.h"
#include "studies/scans/scanchoices.h"
#include "studies/scans/scantable.h"

// The rate of a fragment against the rigidity of the first tuned block; the later ones follow it.

struct RunMonitor;

struct BrhoScan {
    enum Quantity { Setting, All, Background, QuantityCount };    // pps: with its own charges, with any, of all nuclei
    ScanTable table;                  // against Tm
    double optimum_Tm = NoValue;      // none without a rate, and when it was stopped
    double rate_pps = 0;              // there; without an optimum the highest of the table
    bool stopped = false;
    Plot plot;
};

double GetScannedRigidity();    // Tm, as the line is set; NoValue without a block that has one
void RepairRange(BrhoScanSettings& settings);    // ascending and not empty
BrhoScan ScanBrho(const Creglage& fragment, const BrhoScanSettings& settings, RunMonitor& monitor);
