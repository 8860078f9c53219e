#include "reactions/fusion/deexcitationchannels.h"

#include <algorithm>

#include "evaporation/compoundevaporation.h"
#include "platform/options.h"
#include "platform/text.h"
#include "platform/user.h"
#include "reactions/fusion/compoundnuclei.h"
#include "reactions/fusion/partialwaves.h"
#include "reactions/reactionnew.h"

const char* const FirstStepNames[FirstStep::Count] = {"Evaporation", "1st chance Fission", "Breakup"};

namespace {

int FindLastChannelWave(const ReactionNew& reaction, const PartialWaves& waves)
{
    const int held = std::max(Options().UseVanishing ? waves.LBfis0 : 0, reaction.lCritical);
    int last = std::max(static_cast<int>(std::min<double>(reaction.GetMaxAngularMomentum(), held)), 5) + 5;
    if (Options().BarrierShape == 1)    // waves beyond the grazing one tunnel
        for (int L = last + 1; L <= waves.GetLastL(); ++L)
            if (waves.byL[L][FusionPart::Compound] > 1e-5 * waves.sum[FusionPart::Compound]) last = L;
    return last;
}

DeexcitationChannels::Wave LetDecay(const ReactionNew& reaction, int L)
{
    if (!(reaction.fusion.crossSection_mb > 0)) return {};
    // For 1 mb, since the cascade does not follow the minute cross sections far below the barrier.
    std::array<CompoundDecay, 3> rows{{{reaction.excitation, 1}}};
    RunCompoundEvaporationAtDepths(reaction.compound, rows, 0, L);
    const double fission = rows[0].firstChanceFission_mb, breakup = rows[0].firstChanceBreakup_mb;
    return {{std::max(1 - fission - breakup, 0.), fission, breakup}, rows[0].fission_mb};
}

}    // namespace

std::optional<DeexcitationChannels> ComputeDeexcitationChannels(const ReactionNew& reaction, const PartialWaves& waves,
                                                                RunMonitor* monitor)
{
    DeexcitationChannels channels;
    const DeexcitationChannels::Wave atRest = LetDecay(reaction, 0);
    channels.fissionAtRest = atRest.fission;

    const int last = FindLastChannelWave(reaction, waves);
    bool breaksUp = false;
    for (int L = 0; L <= last; ++L) {
        if (monitor) {
            monitor->Report(L * 100 / last, Format("it remains %d points", last - L));
            if (monitor->StopRequested()) return std::nullopt;
        }
        DeexcitationChannels::Wave wave;
        if (!Options().UseVanishing || L < waves.LBfis0) {
            wave = L == 0 ? atRest : LetDecay(reaction, L);
            breaksUp |= wave.first[FirstStep::Breakup] > 0.5;
        } else {    // nothing holds the nucleus together any more
            wave.first[breaksUp ? FirstStep::Breakup : FirstStep::Fission] = 1;
            wave.fission = wave.first[FirstStep::Fission];
        }
        channels.byL.push_back(wave);
    }
    return channels;
}

ChannelCrossSections::ChannelCrossSections(const PartialWaves& waves, const DeexcitationChannels& channels)
{
    for (size_t L = 0; L < std::min(waves.byL.size(), channels.byL.size()); ++L) {
        const double compound_mb = waves.byL[L][FusionPart::Compound];
        for (int i = 0; i < FirstStep::Count; ++i) first[i] += channels.byL[L].first[i] * compound_mb;
        fission += channels.byL[L].fission * compound_mb;
    }
}

RateCorrection::RateCorrection(FusionMode mode, const ReactionNew& reaction, const PartialWaves& waves,
                               const DeexcitationChannels& channels)
{
    const double compound_mb = waves.sum[FusionPart::Compound], capture_mb = reaction.fusion.crossSection_mb;
    used_mb = capture_mb * waves.compound;
    factor = compound_mb / std::max(used_mb, 1e-30);
    if (mode == FusionMode::Fission) {
        if (compound_mb > 0) used_mb *= ChannelCrossSections(waves, channels).fission / compound_mb;
        used_mb += capture_mb * GetFissionBesideCompound(waves, channels.fissionAtRest);
    }
}
