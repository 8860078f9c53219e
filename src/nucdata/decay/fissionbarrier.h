#pragma once

// Fission barriers (MeV), never below 0. L is the angular momentum in hbar.

#include <string>

class Celement;

enum class BarrierModel {
    Barfit = 0,          // Sierk, PRC 33 (1986) 2039
    FisRot = 1,          // Cohen, Plasil, Swiatecki, Ann. Phys. 82 (1974) 557
    LiquidDrop = 2,      // Myers, Swiatecki, Nucl. Phys. 81 (1966) 1
    ThomasFermi = 3,     // Myers, Swiatecki, PRC 60 (1999) 014606
    Empirical = 4,       // Capote et al., Nucl. Data Sheets 110 (2009) 3107; Barfit for all others
    OddLiquidDrop = 5,   // Barashenkov et al., Nucl. Phys. A206 (1973) 131
    EmpiricalThomasFermi = 6
};
constexpr int BarrierModelCount = 7;
extern const char* const FissionBarrierModelNames[BarrierModelCount];    // short names

// The barrier that calculations use: factor x macroscopic barrier, and the shell effect of the ground state on top.
// A negative factor or model takes the one of the options. Tables that the user has for models 3 to 6 come first.
double FissionBarrier(int A, int Z, double L = 0, double factor = -1, int model = -1);
double FissionBarrierOf(const Celement& nucleus, double L = 0, double factor = -1, int model = -1);
// The lines of these tables that are left out, "" for none.
std::string FindBarrierTableFaults();
// Barfit knows no elements below potassium. Their barrier is a high number that only keeps them from fissioning.
bool HasFissionBarrier(const Celement& nucleus, int model = -1);

// Macroscopic barriers without shell effects.
struct BarfitResult {
    double barrier;        // MeV; 100 below Z = 19, where nuclei don't fission
    double vanishingL;     // where the barrier is gone; 0 outside the range of the model
};
BarfitResult BarFitBarrier(int Z, int A, double L);
double FisRotBarrier(int A, int Z, double L);
int FisRotVanishingL(int A, int Z);                   // first L from 0 to 300 without a barrier
double MacroscopicBarrier(int A, int Z, BarrierModel model, double L = 0);

// Shell energy of the ground state (MeV), negative where shells bind: what a barrier gains and a hot nucleus loses.
double GroundStateShellEnergy(int Z, int N);
// How much of it is that of the deformed nuclei beyond uranium, 0 to 1.
double GetDeformedShellShare(int Z);

double Fissility(int A, int Z);                       // x of the rotating liquid drop; 1: no barrier left
