#include "transport/settingfilter.h"

#include "platform/options.h"
#include "transport/registry.h"

#include <algorithm>

namespace {

constexpr int One = 0, AllSummed = 2;    // codes of the plot options

bool HavePlaceTogether(const Ccalc& a, const Ccalc& b, bool sumCharges, bool sumMechanisms)
{
    if (!a.IsSameNucleus(b)) return false;
    if (sumCharges && sumMechanisms) return true;
    if (sumCharges) return a.GetMechanism() == b.GetMechanism();
    return sumMechanisms && a.IsSame(b);
}

}  // namespace

bool MatchesFilter(const Ccalc& nucleus, const SettingFilter& filter)
{
    const std::vector<Ccalc>& all = CalculatedNuclei().nuclei;
    if (!filter.anyNucleus && (all.empty() || !nucleus.IsSameNucleus(all.front()))) return false;
    if (filter.charges && !nucleus.HasStripperCharges()) return false;
    return !filter.mechanism || nucleus.GetMechanism() == ReactionOf(nucleus);
}

bool SettingMatches(int i, int count, const SettingFilter& filter)
{
    const std::vector<Ccalc>& all = CalculatedNuclei().nuclei;
    return count > 0 && i >= 0 && !all.empty() && MatchesFilter(all[i % all.size()], filter);
}

bool SettingChargesFollowStrippers(int i, int count)
{
    const std::vector<Ccalc>& all = CalculatedNuclei().nuclei;
    if (count <= 0 || i < 0 || i % count >= static_cast<int>(all.size())) return false;
    return all[i % count].ChargesFollowStrippers();
}

int CountMatchingSettings(int count, const SettingFilter& filter)
{
    int matches = 0;
    for (int i = 0; i < count; ++i) matches += SettingMatches(i, count, filter);
    return matches;
}

int CountMatchingInList(std::span<const Ccalc* const> list, const SettingFilter& filter)
{
    return static_cast<int>(std::count_if(list.begin(), list.end(), [&](const Ccalc* nucleus) {
        return nucleus != nullptr && MatchesFilter(*nucleus, filter);
    }));
}

SettingGroups GroupSettings(std::span<const Ccalc* const> list)
{
    const OptionRecord& options = Options();
    const int charges = options.chargeStatesOn != 0 ? options.plotChargeMode : 1;
    const int mechanisms = options.plotReactionMode;

    SettingGroups result;
    result.groupOf.assign(list.size(), -1);
    for (size_t i = 0; i < list.size(); ++i) {
        if (list[i] == nullptr) continue;
        const Ccalc& nucleus = *list[i];
        if (charges == One && !nucleus.ChargesFollowStrippers()) continue;
        if (mechanisms == One && nucleus.GetMechanism() != ReactionOf(nucleus)) continue;

        std::vector<SettingGroup>& groups = result.groups;
        const auto same = [&](const SettingGroup& group) {
            return HavePlaceTogether(nucleus, *list[group.first], charges == AllSummed, mechanisms == AllSummed);
        };
        auto group = std::find_if(groups.begin(), groups.end(), same);
        if (group == groups.end()) group = groups.insert(group, {static_cast<int>(i), 0});
        ++group->count;
        result.groupOf[i] = static_cast<int>(group - groups.begin());
    }
    return result;
}
