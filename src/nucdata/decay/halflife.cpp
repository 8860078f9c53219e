#include "nucdata/decay/halflife.h"

#include "nucdata/decay/decayanalysis.h"
#include "nucdata/decay/decaymodels.h"
#include "nucdata/tables/isotopemap.h"
#include "nucdata/tables/mass.h"
#include "nucdata/tables/nuclearproperties.h"
#include "platform/novalue.h"
#include "platform/options.h"

#include <algorithm>

namespace {

double Bounded(double halfLife)
{
    return halfLife > 0 ? std::min(halfLife, StableHalfLife_s) : NoValue;
}

int ModeOfKind(int kind)
{
    switch (kind) {
        case 5:
        case 6: return 8;
        case 7: return 11;
        case 8: return 5;
        case 9: return 3;
        case 10: return 2;
        default: return 0;
    }
}

// Code of the isotope map for a nucleus that its energies open to these decays.
int FindDecayMode(const DecayData& decay)
{
    int first = decay.mode, second = 0;
    if (decay.mode > 100) {
        first = decay.mode % 100;
        for (second = decay.mode / 100; second > 100;) second /= 100;
    } else {
        if (decay.QAlpha > 0 && first != 8) second = 8;
        if (decay.QBetaMinus > 0 && first != 9) second = 9;
        if (decay.QBetaPlus > 0 && first != 10) second = 10;
    }
    const int mode1 = ModeOfKind(first), mode2 = second == 7 ? 0 : ModeOfKind(second);
    if (mode2 == 0) return mode1;

    struct Pair {
        int a, b, mode;
    };
    static constexpr Pair pairs[] = {{2, 5, 6}, {2, 8, 9},   {8, 5, 10},  {2, 3, 4},
                                     {5, 3, 7}, {11, 5, 14}, {11, 2, 12}, {11, 3, 13}};
    for (const Pair& pair : pairs) {
        if ((mode1 == pair.a && mode2 == pair.b) || (mode1 == pair.b && mode2 == pair.a)) return pair.mode;
    }
    return IsotopeCode::Unknown;
}

}  // namespace

double GetHalfLifeFromSource(const Celement& nucleus, int source, bool unboundToo, double* error)
{
    if (error != nullptr) *error = NoValue;
    DecayData decay;
    int last = 0;
    bool unbound = false, betaUnstable = false;
    if (unboundToo && (source == HalfLifeSource::BetaTable || source == HalfLifeSource::AlphaModel)) {
        decay = GetDecayMode(nucleus);
        last = decay.mode % 100;
        const int next = decay.mode / 100 % 100;
        unbound = (last >= 1 && last <= 4) || last == 7;
        betaUnstable = next == 9 || next == 10 || last == 9 || last == 10;
    }

    double halfLife = NoValue;
    switch (source) {
        case HalfLifeSource::Database: halfLife = GetDatabaseHalfLife(nucleus, error); break;
        case HalfLifeSource::BetaTable:
            halfLife = GetTableHalfLife(BetaHalfLives(), nucleus, error);
            if (unboundToo && !(halfLife > 0)) {
                halfLife = betaUnstable || last == 5 || last == 6 ? 1e-4 : unbound ? NoValue : StableHalfLife_s;
            }
            break;
        case HalfLifeSource::AlphaModel:
            halfLife = CalcAlphaDecayHalfLife(nucleus, Options().alphaModel);
            if (unboundToo && !(halfLife > 0)) {
                const bool aboveBarrier = last == 3 || last == 4 || last == 7;
                const double q = GetNuclearProperty(nucleus, Property::QAlpha);
                halfLife = aboveBarrier ? NoValue : q >= 6 ? 1e-5 : StableHalfLife_s;
            }
            break;
        case HalfLifeSource::ProtonModel: halfLife = CalcProtonEmissionHalfLife(nucleus); break;
        case HalfLifeSource::FissionModel:
            halfLife = CalcSpontaneousFissionHalfLife(nucleus, Options().spontaneousFissionModel);
            break;
    }
    return Bounded(halfLife);
}

double GetHalfLife(const Celement& nucleus, int mode, std::string* note, double* error)
{
    if (error != nullptr) *error = NoValue;
    if (mode != 1) {
        const DatabaseHalfLife measured = FindDatabaseHalfLife(nucleus);
        if (note != nullptr && measured.isPrivate) *note = measured.note;
        const bool models = mode == 2 || (mode == 3 && measured.isPrivate);
        if (measured.halfLife_s > 0 || !models) {
            if (error != nullptr) *error = measured.error_s;
            return measured.halfLife_s;
        }
    }
    double shortest = StableHalfLife_s;
    for (const int source : {HalfLifeSource::BetaTable, HalfLifeSource::AlphaModel, HalfLifeSource::ProtonModel}) {
        shortest = std::min(shortest, GetHalfLifeFromSource(nucleus, source, true));
        if (shortest < 0) break;    // one unknown partial half-life leaves the total unknown
    }
    return shortest;
}

double GetDecayRate(const Celement& nucleus)
{
    constexpr double LongestFlight_s = 1e-5, least = 1e-3;
    const double halfLife_s = GetHalfLife(nucleus, 0);
    return halfLife_s > 0 && halfLife_s < LongestFlight_s / least ? 1e-9 * std::numbers::ln2 / halfLife_s : 0;
}

double GetModelHalfLife(const Celement& nucleus, int model, double* error)
{
    if (error != nullptr) *error = NoValue;
    double halfLife;
    switch (model) {
        case 0:
        case 1:
            halfLife = GetTableHalfLife(BetaHalfLives(), nucleus, error);
            return halfLife > 0 ? halfLife : 1e-4;
        case 2: return CalcProtonEmissionHalfLife(nucleus);
        case 3: return CalcAlphaDecayHalfLife(nucleus, Options().alphaModel);
        case 4: return CalcSpontaneousFissionHalfLife(nucleus, Options().spontaneousFissionModel);
        default: return NoValue;
    }
}

double GetPartialHalfLife(int Z, int N, int& decayMode)
{
    const Celement nucleus(Z, N);
    const DecayData decay = GetDecayMode(nucleus);
    if (decayMode == 16) {
        if (decay.mode <= 4) {
            decayMode = decay.mode == 0 ? IsotopeCode::Stable : IsotopeCode::None;
            return decay.mode == 0 ? StableHalfLife_s : 0;
        }
        decayMode = FindDecayMode(decay);
    }
    const double measured = GetDatabaseHalfLife(nucleus);
    if (measured > 0) return measured;

    const auto has = [&](int group) { return IsOptionInGroup(decayMode, group); };
    double shortest = StableHalfLife_s;
    const auto consider = [&](bool open, int model) {
        if (open) shortest = std::min(shortest, GetModelHalfLife(nucleus, model));
    };
    consider(has(DecayGroup::BetaMinus) || has(DecayGroup::BetaPlus) || decay.QBetaMinus > 0 || decay.QBetaPlus > 0, 1);
    consider(has(DecayGroup::Alpha) || decay.QAlpha > 0, 3);
    consider(has(DecayGroup::Proton), 2);
    consider(has(DecayGroup::Fission), 4);
    return Bounded(shortest);
}

int GetHalfLifeSourceCode(const Celement& nucleus)
{
    if (GetIsotopeCode(nucleus) > 0) return 1;
    for (int source = HalfLifeSource::Database; source <= HalfLifeSource::ProtonModel; ++source) {
        const double halfLife = GetHalfLifeFromSource(nucleus, source);
        const bool noEmission = source == HalfLifeSource::ProtonModel && halfLife > 1e19;
        if (halfLife > 1e-19 && !noEmission) return source + 1;
    }
    return 0;
}

double GetTableHalfLife(const s_me_table& table, const Celement& nucleus, double* error)
{
    return nucleus.GetZ() == 0 ? NoValue : table.GetForNucleus(nucleus, error);
}

const char* HalfLifeToDisplayUnit(double halfLife_s, double& value)
{
    if (halfLife_s < 1e-21) {
        value = -776;
        return HalfLifeUnits[0].name;
    }
    if (halfLife_s >= StableHalfLife_s) {
        value = NoValue;
        return "stable";
    }
    int unit = 1;
    while (unit < 16 && HalfLifeUnits[unit + 1].seconds <= halfLife_s) ++unit;
    value = halfLife_s / HalfLifeUnits[unit].seconds;
    return HalfLifeUnits[unit].name;
}
