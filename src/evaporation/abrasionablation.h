#pragma once

#include "evaporation/excitednucleus.h"
#include "evaporation/modelinputs.h"
#include "evaporation/scelement.h"
#include "nucdata/compound.h"
#include "nucdata/proj.h"
#include "numerics/distribution/distribution2.h"

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <vector>

struct RunMonitor;

// Abrasion-ablation: the collision leaves excited prefragments, and they cool down until nothing can leave any more.
// One pass over the chart of nuclides from heavy to light; every nucleus holds a spectrum of excitation energies.

enum class AblationMode {
    Fragmentation = 0,     // all prefragments of the projectile on the target material
    ExcitedNucleus = 1,    // one nucleus in a window of excitation energies
    InitialSet = 3         // nuclei and windows from a ".csev" file
};

// What is to be calculated.
struct AblationTask {
    AblationMode mode = AblationMode::ExcitedNucleus;
    Celement initial;                    // the projectile or the excited nucleus
    int lastZ = 1;                       // down to this element
    int lastN = 0;                       // daughters with fewer neutrons are not followed
    double lower_MeV = 0, upper_MeV = 0; // its window, as in ExcitedNucleus
    WindowShape shape = WindowShape::Gaussian;
    double crossSection_mb = 1;          // of the excited nucleus; AbrasionCrossSection: of it as a prefragment
    double angularMomentum = 0;          // hbar
    std::vector<SpinGroup> spinGroups;   // of excited nuclei, instead of window, cross section and angular momentum
    std::optional<Celement> kept;        // the nucleus whose spectra are kept
    std::vector<ExcitedNucleus> initialSet;    // instead of a file
    std::string initialSetFile;          // "": the one chosen in the program
    std::string crossSectionFile, parentDaughterFile, fissionFile;    // "": not written
};
constexpr double AbrasionCrossSection = -776;

// One nucleus of a run. Cross sections in mb, energies in MeV.
struct AbraAbla : SCelement {
    explicit AbraAbla(const SCelement& nucleus) : SCelement(nucleus) {}

    double initial = 0;                                  // populated by the collision
    double residue = 0;                                  // Sr: cold in the end
    double incoming = 0;                                 // Si: initial + from all parents
    double outgoing = 0;                                 // So: into all daughters, fission and break-up
    std::array<double, DecayChannel::Count> feeding{};   // from the parent through each channel; [10] initial
    std::array<double, DecayChannel::Count> decay{};     // through each channel
    std::array<double, DecayChannel::Count> residueFrom{};    // what stays of each feeding; [10] of the initial part
    double meanExcitation = 0;                           // of the whole population
    double temperature = 0;                              // at the mean energy without what breaks up
    double fissionExcitation = 0;                        // mean, of what fissions
    double emittedNucleons = 0, emittedNeutrons = 0;     // mean numbers on the way to the residue

    int GetMainParentChannel() const;                    // -1: none
    int GetMainDaughterChannel() const;
    Celement GetParent(int channel) const;
    Celement GetDaughter(int channel) const;             // fission and break-up: the nucleus itself
    std::string GetMainParentName() const;               // "" without one
    std::string GetMainDaughterName() const;
};

// Spectra of the kept nucleus (mb/MeV): excitation energies by channel, and the kinetic energies of the particles.
struct KeptDistributions {
    Celement nucleus;
    std::optional<distribution2> parent[DecayChannel::Count], channel[DecayChannel::Count],
        daughter[DecayChannel::Count], particle[DecayChannel::Count];
    std::optional<distribution2> initial, sum, sumWithBreakup, remainder;
    double decayThreshold_MeV = 0;       // smallest separation energy + 0.0001
    double fissionBarrier_MeV = 0;       // at L = 0
};

// The run happens in the constructor. Stopped by Esc it holds no results.
class ManagementAbrationAblation {
public:
    explicit ManagementAbrationAblation(const AblationTask& task, RunMonitor* monitor = nullptr,
                                        const EvaporationSettings& settings = Settings().evaporation);

    bool WasStopped() const { return stopped; }
    const std::string& GetProblem() const { return problem; }    // a file that could not be read or written; "" none

    double GetCrossSection(int A, int Z) const;                  // mb of the residue, 0 when there is none
    const AbraAbla* FindResult(int Z, int N) const;              // null when the run did not reach it
    const std::vector<AbraAbla>& GetResults() const { return results; }    // heavy ones first
    int GetCount() const { return static_cast<int>(results.size()); }
    int GetResultCount() const { return GetCount(); }

    // A cursor over the results.
    const AbraAbla* First() { cursor = 0; return Next(); }
    const AbraAbla* Next() { return cursor < results.size() ? &results[cursor++] : nullptr; }

    // Totals in mb.
    const std::array<double, DecayChannel::Count>& GetChannelTotals() const { return channelTotal; }
    double GetTotalResidue() const { return totalResidue; }
    double GetTotalInitial() const { return totalInitial; }
    double GetTotalFission() const { return channelTotal[DecayChannel::Fission]; }
    double GetTotalBreakup() const { return channelTotal[DecayChannel::Breakup]; }
    double GetFirstChanceFission() const;                        // of the initial nucleus itself

    const KeptDistributions* GetKept() const { return kept ? &*kept : nullptr; }

private:
    friend class Cascade;
    ManagementAbrationAblation() = default;
    void WriteFiles(const AblationTask& task, bool detailed);

    bool stopped = false;
    std::string problem;
    std::vector<AbraAbla> results;
    std::vector<int> index;              // Z x (MaxN + 1) + N -> place in results, -1
    std::size_t cursor = 0;
    std::array<double, DecayChannel::Count> channelTotal{};
    double totalResidue = 0, totalInitial = 0;
    Celement initialNucleus;
    std::optional<KeptDistributions> kept;
};

// All that the result of a run depends on: beam, target and settings.
class AASettingsSnapshot {
public:
    void Store();
    bool IsUnchanged() const;
    bool HasSameModels() const;    // all that the decay of a given nucleus depends on

private:
    ModelInputs all, decay;
};

// Runs that the program keeps until beam, target or settings change: fragmentation, and evaporation after fusion.
struct CachedAblation {
    ModelInputs (*const getPresentInputs)();
    std::unique_ptr<ManagementAbrationAblation> run{};
    ModelInputs inputs{};

    void Keep(std::unique_ptr<ManagementAbrationAblation> other)
    {
        run = std::move(other);
        inputs = getPresentInputs();
    }
    bool IsUsable() const { return run && inputs == getPresentInputs(); }
};
CachedAblation& FragmentationRun();
CachedAblation& FusionEvaporationRun();
void ClearAblationRuns();

// "1110 1000 110": the channels that are on.
std::string FormatEvaporationSwitches();
