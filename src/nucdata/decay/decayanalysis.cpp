/*
 * Predicts how a nucleus decays and compares that with the map of isotopes. AnalyseDecay collects
 * energies and half-lives, judges each channel as open, closed or unbound, and gathers the
 * half-lives of the open ones by decay group. KeepMainChannels cuts these to two at most,
 * GetDecayCode turns them into a code of the map, and IsConflict compares, so it has to come last.
 * FindDecayConflict repeats this along the chart until a nucleus disagrees.
 */
#include "nucdata/decay/decayanalysis.h"

#include "nucdata/decay/halflife.h"
#include "nucdata/tables/isotopemap.h"
#include "nucdata/tables/nuclearproperties.h"
#include "platform/options.h"

#include <algorithm>

namespace {

constexpr int Bit(int group) { return 1 << group; }
constexpr int Minus = Bit(DecayGroup::BetaMinus), Plus = Bit(DecayGroup::BetaPlus), Proton = Bit(DecayGroup::Proton),
              Alpha = Bit(DecayGroup::Alpha), Fission = Bit(DecayGroup::Fission);

// Indexed by the code, so the order must follow IsotopeCode. The last two entries repeat Minus and
// Plus; GetDecayCode takes the first match and so does not return them.
constexpr int GroupsOfCode[IsotopeCode::Count] = {
    0, 0, Plus, Minus, Plus | Minus, Alpha, Alpha | Plus, Alpha | Minus, Proton, Proton | Plus, Proton | Alpha,
    Fission, Fission | Plus, Fission | Minus, Fission | Alpha, 0, 0, Minus, Plus};

// Modes of DecayData.
constexpr int OverBarrier1p = 3, OverBarrier2p = 4, Emitter1p = 5, Emitter2p = 6, OverBarrierAlpha = 7;

int GetGroups(const PartialHalfLives& channels)
{
    int groups = 0;
    for (int group = 0; group < DecayGroup::Count; ++group)
        if (HasValue(channels[group])) groups |= Bit(group);
    return groups;
}

bool IsListedAsMissing(int code) { return code == IsotopeCode::None || code == IsotopeCode::Unbound; }

bool IsConflict(const DecayAnalysis& analysis, int mode)
{
    // A nucleus missing from the map conflicts if it is predicted bound, except a proton emitter
    // that lives shorter than the threshold for unbound nuclei.
    if (IsListedAsMissing(analysis.mapCode)) {
        const bool emitter = mode == Emitter1p || mode == Emitter2p;
        return analysis.bound && !(emitter && analysis.proton_s < Options().HalflifeThresholdUnbound);
    }
    if (!analysis.bound) return true;
    // Groups are compared, not codes, so codes that share a set of groups agree.
    return analysis.mapCode != IsotopeCode::Unknown && GetGroups(analysis.channels) != GroupsOfCode[analysis.mapCode];
}

}    // namespace

bool IsOptionInGroup(int code, int group)
{
    return code >= 0 && code < IsotopeCode::Count && group >= 0 && group < DecayGroup::Count &&
           (GroupsOfCode[code] & Bit(group)) != 0;
}

PartialHalfLives KeepMainChannels(PartialHalfLives open, double stable_s, double ratio_percent)
{
    double fastest = stable_s;
    for (double halfLife : open)
        if (HasValue(halfLife)) fastest = std::min(fastest, halfLife);
    // With a fastest channel of 2 s and a ratio of 5 %, the limit is 40 s, or stable_s if that is
    // less. The inner maximum prevents a division by zero; the outer one keeps the limit from
    // falling below the fastest channel.
    const double limit = std::min(stable_s, fastest * std::max(100 / std::max(ratio_percent, 1e-5), 1.));
    for (double& halfLife : open)
        if (halfLife > limit) halfLife = NoValue;
    while (std::ranges::count_if(open, HasValue) > 2) *std::ranges::max_element(open) = NoValue;
    return open;
}

// A combination without a code loses its slowest channel and is tried again: proton at 1 s with
// beta minus at 5 s becomes proton alone. Finding the slowest needs NoValue to rank below real
// half-lives.
int GetDecayCode(const PartialHalfLives& channels)
{
    const int groups = GetGroups(channels);
    // Must precede the search, which would stop at the first entry of the table, also 0.
    if (groups == 0) return IsotopeCode::Stable;
    const int* code = std::ranges::find(GroupsOfCode, groups);
    if (code != std::end(GroupsOfCode)) return static_cast<int>(code - GroupsOfCode);
    PartialHalfLives faster = channels;
    *std::ranges::max_element(faster) = NoValue;
    return GetDecayCode(faster);
}

DecayAnalysis AnalyseDecay(const Celement& nucleus)
{
    using enum ChannelState;
    const OptionRecord& options = Options();
    const double stable_s = options.HalflifeThresholdStable, unbound_s = options.HalflifeThresholdUnbound;
    DecayAnalysis result;
    int mode = 0;
    // The mode tells IsConflict and the proton and alpha channels below what kind of emitter this
    // is. boundByMasses keeps this first verdict, while bound may still be cleared.
    result.bound = result.boundByMasses = !IsParticleUnbound(nucleus, &mode);

    const auto energy = [&](int property) { return DecayEnergy{GetNuclearProperty(nucleus, property)}; };
    result.QBetaMinus = energy(Property::QBetaMinus);
    result.QBetaPlus = energy(Property::QBetaPlus);
    result.S1n = energy(Property::S1n);
    result.S2n = energy(Property::S2n);
    result.QAlpha = energy(Property::QAlpha);
    // Taking one proton from 1H or two from a pair of bare protons leaves no nucleus, so those
    // energies stay unset.
    const bool noNeutrons = nucleus.GetN() == 0;
    if (!(noNeutrons && nucleus.GetZ() == 1)) result.S1p = energy(Property::S1p);
    if (!(noNeutrons && nucleus.GetZ() == 2)) result.S2p = energy(Property::S2p);

    // Half-lives. A decay that is missing in its table counts as just not stable.
    result.measured_s = GetHalfLifeFromSource(nucleus, HalfLifeSource::Database);
    result.proton_s = GetHalfLifeFromSource(nucleus, HalfLifeSource::ProtonModel);
    result.fission_s = GetHalfLifeFromSource(nucleus, HalfLifeSource::FissionModel);
    // The local values may hold guesses; beta_s and alpha_s of the result keep what the source
    // gave.
    double beta_s = NoValue, alpha_s = NoValue;
    if (result.boundByMasses) {
        beta_s = result.beta_s = GetHalfLifeFromSource(nucleus, HalfLifeSource::BetaTable);
        if (!HasValue(beta_s)) {
            // Half the threshold keeps the channel open, yet slow beside most known ones.
            beta_s = 0.5 * stable_s;
            result.betaGuessed = result.QBetaMinus.value_MeV > 0 || result.QBetaPlus.value_MeV > 0;
        }
        alpha_s = result.alpha_s = GetHalfLifeFromSource(nucleus, HalfLifeSource::AlphaModel);
        if (!HasValue(alpha_s)) {
            result.alphaGuessed = result.QAlpha.value_MeV > 6;
            alpha_s = result.alphaGuessed ? 0.5 * stable_s : StableHalfLife_s;
        }
    }

    // Channels.
    PartialHalfLives open;
    open.fill(NoValue);
    // A channel without an energy is left untouched, and a single unbound one makes the whole
    // nucleus unbound.
    const auto judge = [&](DecayEnergy& channel, ChannelState state, int group, double halfLife_s) {
        if (!HasValue(channel.value_MeV)) return;
        channel.state = state;
        if (state == Open) open[group] = halfLife_s;
        if (state == Unbound) result.bound = false;
    };
    // Protons with negative separation energy may be held back by the barrier: the channel is open
    // if the model's half-life reaches the threshold, otherwise unbound.
    const auto protons = [&](const DecayEnergy& separation, int overBarrier) {
        return separation.value_MeV > 0 ? Closed : mode != overBarrier && result.proton_s >= unbound_s ? Open : Unbound;
    };
    const double minus_MeV = result.QBetaMinus.value_MeV, plus_MeV = result.QBetaPlus.value_MeV;
    judge(result.QBetaMinus, minus_MeV > 0 ? Open : Closed, DecayGroup::BetaMinus, beta_s);
    judge(result.QBetaPlus, plus_MeV > 0 ? Open : Closed, DecayGroup::BetaPlus, beta_s);
    // Neutrons meet no Coulomb barrier, so these channels are closed or unbound and get no
    // half-life.
    for (DecayEnergy* neutrons : {&result.S1n, &result.S2n})
        if (HasValue(neutrons->value_MeV)) neutrons->state = neutrons->value_MeV > 0 ? Closed : Unbound;
    judge(result.S1p, protons(result.S1p, OverBarrier1p), DecayGroup::Proton, result.proton_s);
    judge(result.S2p, protons(result.S2p, OverBarrier2p), DecayGroup::Proton, result.proton_s);
    // Two bare protons have no S2p, so judge passed them over and the verdict is set here.
    if (noNeutrons && nucleus.GetZ() == 2) result.S2p.state = Unbound, result.bound = false;
    judge(result.QAlpha,
          result.QAlpha.value_MeV < 0                       ? Closed
          : mode == OverBarrierAlpha || alpha_s < unbound_s ? Unbound
          : alpha_s > stable_s                              ? Closed
                                                            : Open,
          DecayGroup::Alpha, alpha_s);
    if (HasValue(result.fission_s) && result.fission_s <= stable_s) {
        result.fission = Open;
        open[DecayGroup::Fission] = result.fission_s;
    }

    // Both beta decays share one half-life, so their energies decide. A positron costs 1 MeV more than an electron.
    if (minus_MeV > 0 && plus_MeV > 0) {
        // Energies of 1 and 3 MeV for beta minus and plus leave only plus, 3 and 2 only minus; 2
        // and 2 keep both.
        if (minus_MeV + 1.9 < plus_MeV) open[DecayGroup::BetaMinus] = NoValue;
        else if (plus_MeV + 0.9 < minus_MeV) open[DecayGroup::BetaPlus] = NoValue;
    }
    // A nucleus measured as stable overrules the predicted channels, so this must follow the last
    // entry into open.
    if (result.measured_s > stable_s) open.fill(NoValue);

    result.channels = KeepMainChannels(open, stable_s, options.DecayBranchRatio);
    // Negative codes become 0, as the code serves as an index in IsConflict.
    result.mapCode = std::max(GetIsotopeCode(nucleus), 0);
    result.predictedCode = result.bound ? GetDecayCode(result.channels) : IsotopeCode::None;
    result.conflict = IsConflict(result, mode);
    return result;
}

std::optional<Celement> FindDecayConflict(const Celement& from, SearchDirection direction)
{
    constexpr int Columns = MaxN + 1;
    const int step = static_cast<int>(direction);
    // Z and N are folded into one number, Z * Columns + N, so one loop runs across rows. N is
    // capped to stay in its row. The start itself is not examined, so a search can go on from the
    // last find.
    const int start = std::clamp(from.GetZ(), 1, MaxZ) * Columns + std::min(from.GetN(), MaxN);
    for (int place = start + step; place >= Columns && place < (MaxZ + 1) * Columns; place += step) {
        const Celement nucleus(place / Columns, place % Columns);
        // Most of the chart lies beyond the drip lines and is listed so.
        if (IsListedAsMissing(GetIsotopeCode(nucleus)) && IsParticleUnbound(nucleus)) continue;
        // The nuclei skipped above cannot conflict: bound starts out false for them and is not set
        // again.
        if (AnalyseDecay(nucleus).conflict) return nucleus;
    }
    return std::nullopt;
}
