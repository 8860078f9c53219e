#include "utilities/masstable/masstable.h"

#include "nucdata/tables/mass.h"
#include "platform/novalue.h"
#include "platform/text.h"

#include <cmath>
#include <vector>

EvenMassTable::EvenMassTable(std::string_view text)
{
    for (LineReader lines(text); lines.Next();) {
        ++allLines;
        if (lines.line.starts_with('!') || lines.line.starts_with(';')) {
            ++commentLines;
            continue;
        }
        int Z = 0, N = 0;
        const char* next = ScanInt(N, ScanInt(Z, lines.line.c_str()));
        Entry entry{};
        bool good = Z >= 1 && Z <= MaxZ && N >= 0 && N <= MaxN;
        for (double* value : {&entry.energy, &entry.protonGap, &entry.neutronGap}) {
            good = good && next;
            next = ScanDouble(*value, next);
            good = good && HasValue(*value) && std::isfinite(*value);
        }
        if (!good) continue;
        ++dataRows;
        entries[{Z, N}] = entry;
    }
}

void EvenMassTable::FillMassExcesses(s_me_table& masses) const
{
    auto all = entries;
    // The nucleus between this one and the one two steps on.
    const auto fillBetween = [&](int Z, int N, int dZ, int dN, double Entry::*gap) {
        const auto first = all.find({Z, N}), second = all.find({Z + 2 * dZ, N + 2 * dN});
        if (first == all.end() || second == all.end()) return;
        const Entry &a = first->second, &b = second->second;
        Entry mean{(a.energy + b.energy) / 2, (a.protonGap + b.protonGap) / 2, (a.neutronGap + b.neutronGap) / 2};
        mean.energy += mean.*gap;
        all[{Z + dZ, N + dN}] = mean;
    };
    // All but the heaviest isotope of each even element.
    std::vector<std::pair<int, int>> starts;
    for (auto at = entries.begin(); at != entries.end(); ++at)
        if (const auto next = std::next(at); next != entries.end() && next->first.first == at->first.first)
            if (at->first.first % 2 == 0 && at->first.second % 2 == 0) starts.push_back(at->first);
    for (auto [Z, N] : starts) fillBetween(Z, N, 0, 1, &Entry::neutronGap);
    for (auto [Z, N] : starts) fillBetween(Z, N, 1, 0, &Entry::protonGap);
    for (auto [Z, N] : starts) fillBetween(Z, N + 1, 1, 0, &Entry::protonGap);

    for (const auto& [nucleus, entry] : all)
        if (const auto [Z, N] = nucleus; Z > 1 && Z < MaxZ)
            masses.SetValue(Z + N, Z, entry.energy + N * NeutronMassExcess + Z * HydrogenMassExcess, NoValue);
}
