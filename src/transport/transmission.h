#pragma once

// The transmission of a nucleus through the line by distributions: its momentum, positions and angles behind the target
// are carried from block to block, and every block cuts and transforms them.
//
//     CurrentNucleus().SetBareZN(16, 26);
//     CalcNucleusTransmission(monitor);                 // one nucleus by the mechanism of the options
//     CalculatedNuclei()[FindCalculatedElement(CurrentNucleus())].Get(ColRate)

#include <array>
#include <functional>

#include "transport/calculatednucleus.h"

class BLOCK;
class BLOCK_Optic;
class distribution;
class distrFour;
class MatrixKinem;
struct RunMonitor;

// How a nucleus is carried through the line.
struct WalkOptions {
    bool store = false;    // the record keeps the results; otherwise only the blocks do, and it is put back at the end
    // Results start anew, with the fractions of its charges. Else the record brings them, as a calculated nucleus does.
    bool init = true;
    bool blockStatistics = false;    // blocks keep statistics of their distributions
    bool targetOnly = false;         // ends behind the stripper
    bool keepAllRates = false;       // also those below the least rate of the options
    bool noProductionTargets = false;
    distrFour* plotSet = nullptr;    // receives the distributions at its block, where the walk ends
    bool plotAtEntrance = false;     // those before the block instead
    std::function<void(BLOCK&)> atBlock;    // called at every block reached
};

// Returns the total transmission of this walk, stored or not; 0 when a stored rate is too low or the walk ends at the
// block of a plot, NoValue for a secondary reaction without this product. BLOCK::WasReached tells how far it came.
double TransmitNucleus(Ccalc& record, const WalkOptions& options);
// The same with the optics that its rate is calculated with: a solenoid focuses what it is set for, so behind one each
// nucleus has a line of its own.
double TransmitInOwnLine(Ccalc& record, const WalkOptions& options);
// Sends a calculated nucleus down the line once more, by the mechanism, the optics and the charge fractions that made its
// rates, so that the blocks hold its distributions.
double TransmitAgain(const Ccalc& entry, WalkOptions options = {});
// Transmits in its own line and adds the result to the calculated nuclei. False when nothing arrives.
bool TransmitAndStore(Ccalc& record, WalkOptions options);
inline bool TransmitAndStore(Ccalc& record, bool init)
{
    return TransmitAndStore(record, WalkOptions{.init = init});
}

// The current nucleus by the mechanism of the options, with all its charge states where they are calculated. For the
// abrasion-fission regions all enabled ones follow. False when the user stopped it.
bool CalcNucleusTransmission(RunMonitor& monitor, const WalkOptions& options = {});

// ---- production cross sections (mb)
void GetProductionCrossSection(Ccalc& record);    // into its columns, from an earlier result where there is one
struct ProductionCrossSections {
    double target = 0, stripper = 0;
};
ProductionCrossSections CalcProductionCrossSection(const Ccalc& record, bool withStripper = true);
double SumAbrasionFissionCrossSections(const Celement& nucleus);    // of the enabled regions

// ---- energies of a fragment (MeV/u)
struct FragmentEnergyRange {    // all 0 for what is no product of its reaction
    double lowest = 0, highest = 0;    // behind the target, and the stripper
    double mean = 0;
    double atProduction = 0;       // in the middle of the target
};
bool IsResidueOfFusion(const Celement& nucleus);    // of the beam with the target, after evaporation
FragmentEnergyRange CalcFragmentEnergyRange(const Ccalc& record, bool withStripper);
// That of the beam in the middle of the depths from which a fragment of its velocity gets out of the target.
double GetBeamEnergyAtOrigin(const Ccalc& record);
double CalcUsefulTargetThickness(const Ccalc& record);    // mg/cm2; beyond it nothing reaches the end of the line

// ---- tuning the line to the setting fragment. Momenta in MeV/c.
double CalcSettingFragmentOptimum();    // behind the stripper; 0: it has no energy, -780: no cross section
// 1; -1 without a valid projectile or fragment, -2 when the fragment does not get out of the target; or the code above.
int TuneForSettingFragment();
void TuneBlockForFragment(BLOCK_Optic& block);              // from the tuned block before it
void RetuneTunedBlocks(BLOCK* first);                       // all enabled ones from this block on
double GetBlockSettingForFragment(BLOCK_Optic& block);      // from the one behind it; its rigidity, 0 without one
double SetEnergyFromUpstream(const Creglage& ion, BLOCK* block, double energy_MeVu = -1);    // MeV/u on arrival
void SetRigidity(BLOCK_Optic& block, double brho_Tm);
// Leads the fragment through the middle of the slits up to the next magnet. False when they leave no opening.
bool TuneAtSlitCentre(BLOCK_Optic& block);
// The beam energy (MeV/u) before the target for which the first tuned block is set, if the beam has this charge there.
// Both answer NoValue without such a block.
double CalcEnergyFromBrho(int charge);
double CalcMaxEnergyFromBrho(int charge);    // target thickness (mg/cm2) for it; NoValue also above the beam energy

// The kinematics of fission or two-body fragments behind the target, of the nucleus transmitted last.
MatrixKinem& TargetKinematics();
const distribution& TargetEnergySpread();    // MeV/u about 0: what widens their energies besides

// Density of the angle (rad) of a product with the squared momentum widths (MeV/c)^2 and the kinetic energy in MeV.
double CalcAngularAcceptanceFactor(double mass_u, double longitudinal, double transverse, double energy_MeV,
                                   double theta_rad);
// The angle (mrad) at which this density has fallen to a fraction of its maximum; 4000 when it never does.
double FindProductAngle(double mass_u, double longitudinal, double transverse, double energy_MeV, double fraction);
// The density over all angles (mrad) at which it counts.
void FillProductAngles(distribution& angles, double mass_u, double longitudinal, double transverse, double energy_MeV);

// A ray (x, a, y, b) as seen in axes that are turned by the angle, or from there back to those of the laboratory.
enum class RayTurn { Back = 0, Into = 1 };
std::array<double, 4> RotateDistributionPair(const std::array<double, 4>& ray, double angle_deg, RayTurn turn);

// Lets the beam line ask for what only the transmission knows. Called once at the start.
void ConnectTransmission();
