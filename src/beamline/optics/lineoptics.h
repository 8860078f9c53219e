#pragma once

// Optics and times of flight of the whole line.

#include "beamline/optics/matrix.h"

class BLOCK;
class BLOCK_Drift;
class Creglage;

BEAM& BeamEmittance();     // half-widths of the primary beam on the target
BEAM& BeamAxisOffset();    // of the beam against the axis of the spectrometer
BEAM& OptBeam();           // the beam of the optics fit

struct LineOptics {
    OPTICAL_MATRIX matrix;      // of the whole line
    int recalculations = 0;     // grows with every RecalculateOptics
    bool outdated = true;       // the line has changed since
};
LineOptics& Optics();

// Brings the maps of all optical blocks up to the first Faraday cup up to date, after any change of a block, of the
// setting fragment or of the options.
void RecalculateOptics();
void UpdateTunedCumulatives(BLOCK* block);    // of the tuned blocks from this one on
void ConvertBlockUnits(OpticsUnits units);
int GetMaxOpticsOrder();

// First-order map of the line at the block; the unit matrix before the first optics.
OPTICAL_MATRIX GetCumulativeMatrix(const BLOCK* block);

// Effective lengths of all drifts. A field that reaches beyond its block needs standard drifts on both sides.
struct DriftCheck {
    BLOCK_Drift* drift = nullptr;    // the first one that has none
    int code = 0;
};
DriftCheck UpdateDriftLengths();
extern const char* const DriftCheckTexts[6];

// ---- times of flight in ns, energies in MeV/u

// Between two blocks, both included, by the settings of the line; path gets the length in m. Negative when b comes
// first, -1 for a block that is not in the line. proper gets the time that has passed for the ion.
double CalcFlightTime(double* path_m, const Creglage& ion, const BLOCK* a, const BLOCK* b, double* proper_ns = nullptr);

struct FlightTime {
    double raw;        // ns, NoValue for an ion at rest
    double reduced;    // by the period of the RF where times are measured against it
};
// From one block (included) to the entrance of another: with the energy at the first one, or, not forward, back from the
// energy at the last one.
FlightTime CalcFlightTimeModRF(const Creglage& ion, int bunch, double energy_MeVu, const BLOCK* from, const BLOCK* to,
                               bool forward = true);
// The ion becomes another one behind the block switchAt. out: the time before, after and in all.
double CalcFlightTimes(const Creglage& ion1, const Creglage& ion2, int bunch, double out[3], double energy1_MeVu,
                       double energy2_MeVu, const BLOCK* from, const BLOCK* switchAt, const BLOCK* to,
                       bool forward = true);
