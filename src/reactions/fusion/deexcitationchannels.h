#pragma once

#include <array>
#include <optional>
#include <vector>

class ReactionNew;
struct PartialWaves;
struct RunMonitor;

// What the compound nucleus does first, by its angular momentum.

namespace FirstStep {
enum : int { Evaporation, Fission, Breakup, Count };
}
extern const char* const FirstStepNames[FirstStep::Count];

// The two mechanisms that live on fusion.
enum class FusionMode { Residue = 0, Fission = 1 };

struct DeexcitationChannels {
    struct Wave {
        std::array<double, FirstStep::Count> first{};    // probabilities; all 0 where nothing fuses
        double fission = 0;                              // at any step of the cascade
    };
    std::vector<Wave> byL;
    double fissionAtRest = 0;    // at any step and L = 0
};

// One evaporation cascade for each wave that has a fission barrier. Nothing when the user stopped it.
std::optional<DeexcitationChannels> ComputeDeexcitationChannels(const ReactionNew& reaction, const PartialWaves& waves,
                                                                RunMonitor* monitor = nullptr);

// The compound nuclei of all waves by what becomes of them (mb).
struct ChannelCrossSections {
    ChannelCrossSections(const PartialWaves& waves, const DeexcitationChannels& channels);

    std::array<double, FirstStep::Count> first{};
    double fission = 0;    // at any step
};

// The rates take the number of nuclei that pass the barrier from the capture cross section, and from the waves only what
// becomes of them. Multiplied by the factor they have the number of the waves, too.
struct RateCorrection {
    RateCorrection(FusionMode mode, const ReactionNew& reaction, const PartialWaves& waves,
                   const DeexcitationChannels& channels);

    double used_mb;    // by the rates, at the energy of the reaction
    double factor;
};
