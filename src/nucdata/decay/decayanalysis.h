#pragma once

#include "nucdata/element.h"
#include "platform/novalue.h"

#include <array>
#include <optional>

// How should a nucleus decay, by its masses and the models of half-lives, and does the map of isotopes say the same?

namespace DecayGroup {
enum : int { BetaMinus, BetaPlus, Proton, Alpha, Fission, Count };
}
// Whether a code of the map of isotopes includes this kind of decay.
bool IsOptionInGroup(int code, int group);

enum class ChannelState { Unknown, Closed, Open, Unbound };

struct DecayEnergy {
    double value_MeV = NoValue;
    ChannelState state = ChannelState::Unknown;
};

// Partial half-lives (s) by DecayGroup; NoValue for a channel that is closed or does not count.
using PartialHalfLives = std::array<double, DecayGroup::Count>;

struct DecayAnalysis {
    // As their sources give them, s. Beta and alpha decay are asked only of nuclei that the masses bind.
    double measured_s = NoValue, beta_s = NoValue, alpha_s = NoValue, proton_s = NoValue, fission_s = NoValue;
    bool betaGuessed = false, alphaGuessed = false;    // the energy is there, but the table has no half-life

    DecayEnergy QBetaMinus, QBetaPlus, S1p, S2p, S1n, S2n, QAlpha;
    ChannelState fission = ChannelState::Closed;

    bool boundByMasses = false;    // no neutron is free, no charged particle above its barrier
    bool bound = false;            // and it lives long enough to count as existing
    PartialHalfLives channels;     // the one or two that decide
    int mapCode = 0, predictedCode = 0;
    bool conflict = false;
};

// With the models and thresholds of the options.
DecayAnalysis AnalyseDecay(const Celement& nucleus);

// Of the open channels the two fastest at most, and only those with more than this share of the fastest.
PartialHalfLives KeepMainChannels(PartialHalfLives open, double stable_s, double ratio_percent);
// Their code of the map; of a pair for which there is none, that of the faster one.
int GetDecayCode(const PartialHalfLives& channels);

// The next nucleus with a conflict, along the isotopes and then from element to element; nothing up to the end of the
// chart.
enum class SearchDirection { Back = -1, Forward = 1 };
std::optional<Celement> FindDecayConflict(const Celement& from, SearchDirection direction);
