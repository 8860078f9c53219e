#pragma once

#include "numerics/distribution/distribution.h"
#include "plotdata/plot.h"
#include "studies/scans/lossfactors.h"
#include "transport/calculatednucleus.h"

#include <array>
#include <optional>

// How rate and transmission of one nucleus build up along the line, and how it is spread behind every block.

struct RunMonitor;

struct StatisticsQuantity {
    const char* name;
    const char* unit;
};
constexpr int StatisticsQuantityCount = 15;
extern const StatisticsQuantity StatisticsQuantities[StatisticsQuantityCount];

struct SpreadSummary {
    explicit SpreadSummary(distribution spread);
    double mean, peak, sigma, fwhm;
};

// It holds copies, so other calculations do not change it. After a change of the set-up it must be made anew.
class RateStatistics {
public:
    struct AtBlock {
        std::string name;
        bool isTarget = false, isMatter = false, takesEnergy = false;    // the last: matter behind the stripper
        LossFactors own, cumulative;
        std::array<std::optional<SpreadSummary>, StatisticsQuantityCount> spreads;    // none: no such distribution
        std::optional<distribution> energyLoss;                                       // MeV
    };
    struct Rates {
        double in_pps = 0, out_pps = 0;
        double share_percent = 0;    // of all calculated nuclei behind the block; NoValue when there are none
    };
    enum Sum { OneEntry, AllChargeStates, AllReactions, SumCount };

    // Calculates the nucleus by this mechanism and adds it to the calculated nuclei. With charge states it also follows
    // those that do not arrive, each as far as it comes.
    RateStatistics(const Creglage& nucleus, int mechanism, RunMonitor& monitor);

    const std::vector<AtBlock>& GetBlocks() const { return blocks; }    // enabled, without fitting constraints
    std::array<Rates, SumCount> CalcRates(int block) const;             // with the nuclei that are calculated by now
    std::string TellMissingIons() const;                                // "" when the sums hold all charge states
    Plot MakeEnergyLossPlot(int block) const;                           // for a block that has one

private:
    bool Transmit(RunMonitor& monitor);
    void FollowAllCharges(int mechanism, RunMonitor& monitor);
    AtBlock ReadBlock(const BLOCK& block) const;

    Ccalc record;
    std::vector<Ccalc> ions;       // the nucleus by all its reactions, in all charges
    bool lacksCharges = false;
    std::vector<AtBlock> blocks;
};
