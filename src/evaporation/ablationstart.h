#pragma once

#include "evaporation/excitednucleus.h"
#include "evaporation/scelement.h"

#include <algorithm>
#include <map>
#include <tuple>
#include <vector>

class Fireball;

// What the calculations of abrasion-ablation share: where they begin and how they sort energies.

// Rarer nuclei are not followed.
constexpr double NegligibleContent_mb = 1e-16;

// With a small part of it nothing stays bound. Beyond, tables of energies would have no end.
constexpr double HottestNucleus_MeV = 1e5;

// Bins of excitation energy, narrow at the bottom where thresholds decide.
class EnergyBins {
public:
    EnergyBins(int points, double highest_MeV);

    int GetCount() const { return count; }
    double GetLow(int bin) const { return edges[bin]; }
    double GetWidth(int bin) const { return edges[bin + 1] - edges[bin]; }
    double GetCentre(int bin) const { return (edges[bin] + edges[bin + 1]) / 2; }
    int Find(double energy_MeV) const
    {
        const std::size_t cell = static_cast<std::size_t>(std::min(energy_MeV, HottestNucleus_MeV) * perMeV);
        if (cell >= table.size()) return count - 1;
        const int bin = table[cell];
        return bin < count - 1 && energy_MeV >= edges[bin + 1] ? bin + 1 : bin;
    }

private:
    int count;
    double perMeV;
    std::vector<double> edges;
    std::vector<short> table;
};

// Single energies of a window; the weights add up to 1.
std::vector<SampledEnergy> SampleWindow(const ExcitedNucleus& nucleus);
// The same with one energy for each bin.
std::vector<SampledEnergy> Gather(const std::vector<SampledEnergy>& samples, const EnergyBins& bins);

// Excited nuclei with which a calculation begins.
struct Beginning {
    struct Source {
        int Z, N;
        double crossSection_mb;
        int sample;       // of its energies
        int group = 0;    // of its angular momentum
    };
    std::vector<Source> sources;
    std::vector<std::vector<SampledEnergy>> samples;

    double GetHighestEnergy() const;
    void AddWindow(const ExcitedNucleus& nucleus);    // equal windows share their sample
    void AddPrefragments(const Fireball& geometry, double fraction, int lastZ, int onlyZ, int onlyN);
    void AddAllPrefragments(const Celement& projectile, int lastZ, bool scaleToReactions, int onlyZ = -1, int onlyN = -1);

private:
    std::map<std::tuple<double, double, WindowShape>, int> windows;
};
