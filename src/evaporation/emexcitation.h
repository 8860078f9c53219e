#pragma once

// Excitation of the projectile by the electric field of a target nucleus that it passes, and what becomes of it.
// Bertulani and Baur, Phys. Rep. 163 (1988) 299. Energies in MeV, cross sections in mb. These are means over the
// atoms of the target; photon numbers are those of its main element.

class Celement;
class Compound;
class distribution;
struct RunMonitor;

enum class Resonance { Dipole = 0, IsoscalarQuadrupole = 1, IsovectorQuadrupole = 2, Sum = 3 };
enum class Multipole { E1 = 0, M1 = 1, E2 = 2 };

// Cross section (mb/MeV) for an excitation to this energy.
double EMExcitation(double energy_MeV, const Celement& projectile, const Compound& target, double beamEnergy_MeVu,
                    Resonance resonance);

// Equivalent photons at this energy, and the adiabaticity parameter there.
double VirtualPhotonNumber(double energy_MeV, const Celement& projectile, const Compound& target,
                           double beamEnergy_MeVu, Multipole multipole, double* adiabaticity = nullptr);
double AdiabaticityParameter(double energy_MeV, const Celement& projectile, const Compound& target,
                             double beamEnergy_MeVu);

// Of the beam of the experiment half way through the target, or half way to where it stops in it. The cross sections
// grow almost evenly with the energy, so theirs at this one stand for the whole way.
double GetMeanBeamEnergyInTarget();

// The giant resonances are a few MeV wide, and fission sets in within one: wider steps miss them.
constexpr double LargestEMStep_MeV = 0.5;
int CountEMIntervals(double low_MeV, double high_MeV);    // an even number of such steps

// Fills a curve of the beam on the target of the experiment: from 2 MeV to Emax (at least 10) with the sum of the
// resonances, or from the fission barrier to Emax (at least 2 above it) with what fissions of it. The curve gets more
// points where its steps would be too wide. False when stopped; the curve is then empty.
void InitEMExcitationDistribution(distribution& curve, double beamEnergy_MeVu, double Emax_MeV);
bool RunEMExcitationFission(distribution& curve, double beamEnergy_MeVu, double Emax_MeV,
                            RunMonitor* monitor = nullptr);

// The two halves of the latter: the share that fissions, which is the same at all beam energies, and its product with
// the resonances.
bool CalcEMFissionProbability(distribution& curve, double Emax_MeV, RunMonitor* monitor = nullptr);
void MultiplyByEMExcitation(distribution& curve, double beamEnergy_MeVu);

// What becomes of the projectile when it is excited to a point of a curve with this step.
struct EMDecay {
    double fission = 0, neutrons[4] = {};    // probabilities; of one to four neutrons
};
EMDecay DecayAfterEMExcitation(double energy_MeV, double step_MeV = LargestEMStep_MeV, int evaporationPoints = 16);
