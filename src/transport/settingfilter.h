#pragma once

#include <span>
#include <vector>

#include "transport/calculatednucleus.h"

// Which of the calculated nuclei a plot shows, and which of them share a curve.

struct SettingFilter {
    bool charges = false;          // the charge in every section is the one set by the strippers
    bool mechanism = false;        // the present reaction mechanism only
    bool anyNucleus = false;       // otherwise only the nucleus of the first entry of the registry
};
bool MatchesFilter(const Ccalc& nucleus, const SettingFilter& filter);

// Entry i of the registry; i goes round when a plot repeats the entries. false when count is not positive.
bool SettingMatches(int i, int count, const SettingFilter& filter);
bool SettingChargesFollowStrippers(int i, int count);
int CountMatchingSettings(int count, const SettingFilter& filter);    // among the first count entries
int CountMatchingInList(std::span<const Ccalc* const> list, const SettingFilter& filter);

struct SettingGroup {
    int first = 0;    // index in the list
    int count = 0;
};
struct SettingGroups {
    std::vector<SettingGroup> groups;
    std::vector<int> groupOf;    // for every entry of the list, -1 when no curve shows it
};
// By the plot options for charge states and reactions: one, all separate, all summed.
SettingGroups GroupSettings(std::span<const Ccalc* const> list);
