#pragma once

#include "evaporation/excitednucleus.h"
#include "evaporation/fissilenucleus.h"
#include "platform/options.h"

#include <optional>
#include <vector>

struct RunMonitor;

// A quantity for every fragment; 0 outside.
class FissionCSmatrix {
public:
    void Resize(int maxZ, int maxN);
    double GetValue(int Z, int N) const
    {
        return Z < 0 || Z > maxZ || N < 0 || N > maxN ? 0 : values[static_cast<std::size_t>(Z) * (maxN + 1) + N];
    }
    void Add(int Z, int N, double value)
    {
        if (Z >= 0 && Z <= maxZ && N >= 0 && N <= maxN) values[static_cast<std::size_t>(Z) * (maxN + 1) + N] += value;
    }
    void Set(int Z, int N, double value)
    {
        Add(Z, N, -GetValue(Z, N));
        Add(Z, N, value);
    }
    int GetMaxZ() const { return maxZ; }
    int GetMaxN() const { return maxN; }
    double GetSum() const;

private:
    int maxZ = -1, maxN = -1;
    std::vector<double> values;
};

// Fragments of one fissioning nucleus: the states above the saddle decide how it splits, then the fragments cool down.
// Benlliure et al., Nucl. Phys. A628 (1998) 458. Every fission makes two fragments, so all yields together are twice
// the fission cross section.
class FissionCS {
public:
    // The mechanism is the code of the options; the cross section is 1 mb until it is set.
    FissionCS(const Celement& nucleus, int mechanism);

    const FissileNucleus& GetFissileNucleus() const { return fissile; }
    int GetMechanism() const { return mechanism; }
    double GetExcitationEnergy() const { return fissile.excitation_MeV; }
    double GetCrossSection() const { return fissile.crossSection_mb; }    // of fission, mb
    // Every change makes the yields stale.
    void SetExcitationEnergy(double excitation_MeV);
    void SetCrossSection(double crossSection_mb);
    // The yields cover the prefragments that the nucleus stands for with this width of its excitation energy (see
    // SpreadOverPrefragments). The energies of ShareFragmentExcitation stay those of the one nucleus.
    void SetSpread(double width_MeV);
    // The yields are those of all these nuclei, each with its own cross section and energy.
    void SetNuclei(std::vector<FissileNucleus> nuclei);
    void SetOddEvenCorrections(bool on);
    void SetPostScissionEvaporation(bool on);
    void SetFinePostScissionGrid(bool on);
    void ResetState() { massYieldsValid = yieldsValid = false; }

    // Steps of the calculation; each does those before it when they are missing. False when stopped by Esc: then
    // there are no yields.
    void ComputeMassYields();
    bool ComputeZNYields(int Zmin = 2, int Zmax = 200, RunMonitor* monitor = nullptr);
    bool EvaporateFragments(int Zmin, int Zmax, RunMonitor* monitor = nullptr);
    void ComputeSecondaryYieldArray();

    // Cross section (mb) of a final fragment.
    double GetYield(int Z, int N);
    // The same before the fragments evaporate.
    double GetExcitedYield(int Z, int N);
    int GetYieldCount() const { return yieldCount; }    // fragments with a yield

    // Yields by neutron number before and after evaporation, proton number and mass number of the final fragments.
    const std::vector<double>& GetInitialNeutronYields() const { return initialNeutrons; }
    const std::vector<double>& GetNeutronYields() const { return neutrons; }
    const std::vector<double>& GetProtonYields() const { return protons; }
    const std::vector<double>& GetMassYields() const { return masses; }

    // Mean numbers of nucleons and neutrons emitted: on the way to a final fragment, and by an excited one.
    const FissionCSmatrix& GetExcitedYields() const { return excited; }
    const FissionCSmatrix& GetNucleonsIn() const { return nucleonsIn; }
    const FissionCSmatrix& GetNeutronsIn() const { return neutronsIn; }
    const FissionCSmatrix& GetNucleonsOut() const { return GetEmission().nucleons; }
    const FissionCSmatrix& GetNeutronsOut() const { return GetEmission().neutrons; }

    // Excitation energy of a fragment and of its partner once they are round again: what they lose by evaporation.
    struct Shares {
        Celement partner;
        double fragment_MeV, partner_MeV;
    };
    Shares ShareFragmentExcitation(const Celement& fragment) const;

private:
    FissileNucleus fissile;
    int mechanism;
    bool oddEven, postScission, fineGrid = false;
    bool massYieldsValid = false, yieldsValid = false;
    double spread_MeV = 0;
    std::vector<FissileNucleus> nuclei;    // in place of those of the spread
    std::vector<FissionCS> prefragments;   // of the spread, with their excited fragments only
    int firstZ = 2, lastZ = 200;
    int yieldCount = 0;
    struct ModeYields {
        double symmetric, shell[2];
    };
    void ComputeExcitedYields();
    void SumOverPrefragments();
    ExcitedNucleus GetExcitedFragment(int z, int n) const;
    double GetMeanCharge(int n, int shell) const;
    double GetScissionRepulsion(const Celement& fragment, const Celement& partner) const;    // MeV
    double GetSmallestYield() const;       // mb; rarer fragments don't count
    std::vector<ModeYields> split;         // probability by neutron number of a fragment
    FissionCSmatrix excited, final, nucleonsIn, neutronsIn;
    // What the excited fragments emit. No rate needs it, so it is worked out when it is asked for.
    struct Emission {
        FissionCSmatrix nucleons, neutrons;
    };
    const Emission& GetEmission() const;
    mutable std::optional<Emission> emission;
    std::vector<ExcitedNucleus> fragments;
    EvaporationSettings fragmentSettings;
    std::vector<double> initialNeutrons, neutrons, protons, masses;
};

// Total excitation energy (MeV) of two fragments by the model of the options, without that of their deformation.
double TotalFragmentExcitation(const FissileNucleus& nucleus, const Celement& fragment1, const Celement& fragment2);

// Splits it so that both fragments are equally hot.
void ShareExcitationBetweenFragments(const Celement& fragment1, const Celement& fragment2, double total_MeV,
                                     double& excitation1_MeV, double& excitation2_MeV);
