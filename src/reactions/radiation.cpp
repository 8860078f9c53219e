/*
 * Turns a list of nuclides into a decay network and gives the rates at which their atom numbers
 * change. Building takes two passes: first the nuclides with their decay constants, then the links
 * to their daughters. The values, the links and the arrays of Derivative share one index, the
 * position in the network. Limits derived from the options decide which nuclides count as stable
 * or unbound; the unbound gain no atoms and hand their rate straight on to their daughters when
 * Conservation is set.
 */
#include "reactions/radiation.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numbers>

#include "nucdata/decay/halflife.h"
#include "nucdata/tables/isotopemap.h"
#include "nucdata/tables/mass.h"
#include "platform/novalue.h"
#include "platform/options.h"

namespace {

constexpr int LastZ = 118, LastN = 199;
constexpr double Instantly = 1e20;    // decay constant of what does not live at all

enum Mode : char { None, BetaPlus, BetaPlusProton, BetaMinus, BetaMinusNeutron, Alpha, Proton, Fission, Outside };

// Ways to decay of each classification of the isotope map; the branching table holds the share of the first.
constexpr Mode DecayModes[][2] = {
    {None, None},                     // 0 does not exist
    {None, None},                     // stable
    {BetaPlus, None},
    {BetaMinus, None},
    {BetaPlus, BetaMinus},
    {Alpha, None},
    {Alpha, BetaPlus},
    {Alpha, BetaMinus},
    {Proton, None},
    {Proton, BetaPlus},
    {Proton, Alpha},                  // 10
    {Fission, None},
    {Fission, BetaPlus},
    {Fission, BetaMinus},
    {Fission, Alpha},
    {None, None},                     // unbound
    {Outside, None},                  // unknown
    {BetaMinus, BetaMinusNeutron},
    {BetaPlus, BetaPlusProton},
};

// Returns -1 for a daughter that cannot be in the network, because of its mode or because it
// leaves the table. Alpha decay of Z = 92, N = 146 leads to Z = 90, N = 144.
int DaughterCode(int z, int n, Mode mode)
{
    switch (mode) {
    case BetaPlus: --z, ++n; break;
    case BetaPlusProton: z -= 2, ++n; break;
    case BetaMinus: ++z, --n; break;
    case BetaMinusNeutron: ++z, n -= 2; break;
    case Alpha: z -= 2, n -= 2; break;
    case Proton: --z; break;
    default: return -1;
    }
    return z >= 1 && z <= LastZ && n >= 0 && n <= LastN ? NuclideCode(z, n) : -1;
}

}    // namespace

Radiation::Radiation()
{
    std::vector<int> codes;
    for (int z = 1; z <= LastZ; ++z)
        for (int n = 0; n <= LastN; ++n) codes.push_back(NuclideCode(z, n));
    Build(codes);
}

Radiation::Radiation(const std::vector<int>& codes) { Build(codes); }

void Radiation::Build(const std::vector<int>& codes)
{
    indexOfCode.assign(NuclideCode(LastZ, LastN) + 1, Absent);
    for (const int code : codes) {
        // A code of 0 ends the list, whatever follows it.
        if (code == 0 || GetCount() >= MaxNuclides) break;
        const int z = NuclideCodeZ(code), n = NuclideCodeN(code);
        if (code < 0 || z < 1 || z > LastZ || indexOfCode[code] != Absent) continue;
        int classification = GetIsotopeCodeZN(z, n);
        if (classification <= 0 || classification >= static_cast<int>(std::size(DecayModes))) continue;
        // Codes of 0 and below were dropped just above, so from here on a classification of 0
        // means unbound.
        if (classification == IsotopeCode::Unbound) classification = 0;

        Nuclide nuclide{};
        nuclide.code = code;
        nuclide.classification = classification;
        if (classification == 0) {
            nuclide.decayConstant = Instantly;
        } else if (classification == IsotopeCode::Stable) {
            nuclide.decayConstant = 0;
        } else {
            int mode = classification;
            const double halfLife = GetPartialHalfLife(z, n, mode);
            // Half-lives of at most 1e-15 count as immediate decay and those from 1e19 on as none;
            // between them, a half-life of 100 gives 0.00693.
            nuclide.decayConstant = halfLife <= 1e-15 ? Instantly : halfLife >= 1e19 ? 0 : std::numbers::ln2 / halfLife;
        }
        indexOfCode[code] = GetCount();
        nuclides.push_back(nuclide);
    }

    // Needs the complete index, since a daughter may stand later in the list than its parent.
    for (int i = 0; i < GetCount(); ++i) {
        Nuclide& parent = nuclides[i];
        const int z = NuclideCodeZ(parent.code), n = NuclideCodeN(parent.code);
        const Mode* modes = DecayModes[parent.classification];
        parent.modeCount = modes[0] == None ? 0 : modes[1] == None ? 1 : 2;
        double first = 1;
        if (parent.modeCount == 2) {
            // The table gives the share of the first mode and the second gets the rest: 0.7 leaves
            // 0.3. Without an entry both get 0.5.
            first = BranchingRatios().GetValue(z + n, z);
            first = HasValue(first) ? std::clamp(first, 0., 1.) : 0.5;
        }
        for (int k = 0; k < parent.modeCount; ++k) {
            Link& link = parent.daughters[k];
            link.branching = k == 0 ? first : 1 - first;
            link.index = FindNuclideIndex(DaughterCode(z, n, modes[k]));
            // A daughter missing from the network gets a marker in place of an index, which tells
            // fission from the other ways out.
            if (link.index == Absent) link.index = modes[k] == Fission ? FissionLink : OutsideLink;
        }
    }
    values.assign(nuclides.size(), 0);
    InitRadiationConstants(*this);
}

int Radiation::GetNuclideCode(int i) const { return i >= 0 && i < GetCount() ? nuclides[i].code : Absent; }

int Radiation::FindNuclideIndex(int code) const
{
    return code >= 0 && code < static_cast<int>(indexOfCode.size()) ? indexOfCode[code] : Absent;
}

int Radiation::IndexOfNuclide(int z, int n) const
{
    return z >= 1 && z <= LastZ && n >= 0 && n <= LastN ? indexOfCode[NuclideCode(z, n)] : Absent;
}

void Radiation::ResetValues()
{
    std::fill(values.begin(), values.end(), 0);
    for (Nuclide& nuclide : nuclides) nuclide.implantationRate = 0;
}

void Radiation::ClearBelow(double threshold)
{
    // A negative threshold is raised to 0, so values below zero are cleared in each case.
    threshold = std::max(threshold, 0.);
    for (double& value : values)
        if (value < threshold) value = 0;
}

double Radiation::SumValues()
{
    // Negative values count here, unlike in CollectStatistics, which overwrites the same sum with
    // that of the positive values.
    statistics.sum = 0;
    for (const double value : values) statistics.sum += value;
    return statistics.sum;
}

double Radiation::WeightedSum() const
{
    double activity = 0;
    for (int i = 0; i < GetCount(); ++i)
        if (values[i] > 0 && nuclides[i].decayConstant > stableThreshold) activity += nuclides[i].decayConstant * values[i];
    return activity;
}

// The reference leads to shared state, which the next call or SumValues changes. Values that are
// not positive are left out of all the figures.
const Radiation::Statistics& Radiation::CollectStatistics(std::vector<int>* codes)
{
    statistics = {};
    if (codes) codes->clear();
    for (int i = 0; i < GetCount(); ++i) {
        const double value = values[i];
        if (!(value > 0)) continue;
        const int z = NuclideCodeZ(nuclides[i].code), n = NuclideCodeN(nuclides[i].code);
        Statistics& s = statistics;
        if (s.count++ == 0) s.minZ = s.maxZ = z, s.minN = s.maxN = n, s.minValue = s.maxValue = value;
        s.minZ = std::min(s.minZ, z), s.maxZ = std::max(s.maxZ, z);
        s.minN = std::min(s.minN, n), s.maxN = std::max(s.maxN, n);
        s.minValue = std::min(s.minValue, value), s.maxValue = std::max(s.maxValue, value);
        s.sum += value;
        if (codes) codes->push_back(nuclides[i].code);
    }
    return statistics;
}

// Walks the decay links with a stack instead of recursion. The marks in reached end the walk in
// cycles, and the result holds the starting nuclides too, in network order.
std::vector<int> Radiation::FindDescendants(const std::vector<int>& indexes) const
{
    std::vector<bool> reached(nuclides.size());
    for (std::vector<int> open = indexes; !open.empty();) {
        const int i = open.back();
        open.pop_back();
        if (i < 0 || reached[i] || nuclides[i].classification == 0) continue;
        reached[i] = true;
        // A nuclide that ends a chain is still listed but not followed; an unbound one ends it
        // unless Conservation is set.
        if (IsStable(i) || (IsUnbound(i) && !Options().Conservation)) continue;
        for (const Link& link : nuclides[i].daughters)
            if (link.branching > 0) open.push_back(link.index);
    }
    std::vector<int> codes;
    for (int i = 0; i < GetCount(); ++i)
        if (reached[i]) codes.push_back(nuclides[i].code);
    return codes;
}

void Radiation::Derivative(double time, const double* atoms, double* change) const
{
    const bool irradiated = time < irradiationEnd;
    std::fill_n(change, GetCount(), 0);
    for (int i = 0; i < GetCount(); ++i) {
        // Goes through AddToDaughter so that, under Conservation, implanted unbound nuclei show up
        // as their daughters.
        if (irradiated) AddToDaughter(i, nuclides[i].implantationRate, change, 0);
        if (IsStable(i) || IsUnbound(i)) continue;
        const double decays = nuclides[i].decayConstant * atoms[i];
        // With 1000 atoms and a decay constant of 0.01 the parent loses 10; shares of 0.7 and 0.3
        // give its daughters 7 and 3.
        change[i] -= decays;
        PassOnRate(i, decays, change, 0);
    }
}

void Radiation::PassOnRate(int index, double rate, double* change, int depth) const
{
    for (int k = 0; k < nuclides[index].modeCount; ++k)
        AddToDaughter(nuclides[index].daughters[k].index, rate * nuclides[index].daughters[k].branching, change, depth);
}

void Radiation::AddToDaughter(int index, double rate, double* change, int depth) const
{
    if (index < 0 || depth > 50) return;    // two beta emitters could pass a rate to and fro for ever
    // A bound daughter ends the recursion, and depth grows only through unbound ones. Without
    // Conservation their rate is lost.
    if (!IsUnbound(index)) change[index] += rate;
    else if (rate != 0 && Options().Conservation) PassOnRate(index, rate, change, depth + 1);
}

void InitRadiationConstants(Radiation& network)
{
    OptionRecord& options = Options();
    // The corrected limits are written back into the shared options, and the swap below keeps them
    // in ascending order.
    options.T12min = std::clamp(options.T12min, 1e-20, 1e19);
    options.T12max = std::clamp(options.T12max, 1e-19, 1e20);
    if (options.T12max < options.T12min) std::swap(options.T12min, options.T12max);
    // The longest half-life gives the smallest decay constant, so the limits change places:
    // half-lives of 1 and 100 become 0.693 and 0.00693.
    network.SetLimits(std::numbers::ln2 / options.T12max, std::numbers::ln2 / options.T12min);
}
