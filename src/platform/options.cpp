/*
 * Keeps one shared settings record, built with its defaults on the first call of Settings().
 */
#include "platform/options.h"

#include <algorithm>
#include <cstdio>

const char* const ProgramVersion = "10.0.6";

SettingsRecord& Settings()
{
    static SettingsRecord settings;
    return settings;
}

OptionRecord& Options()
{
    return Settings().options;
}

VersionNumber VersionNumber::Parse(const std::string& text)
{
    VersionNumber version{0, 0, 0};
    // "10.1" leaves patch at 0; text without a leading number gives -1 in all three parts.
    if (std::sscanf(text.c_str(), "%6d.%6d.%6d", &version.major, &version.minor, &version.patch) < 1) {
        return {};
    }
    return version;
}

// Raises Z to at least 1 and N to at least 0; the corners keep their order.
FragmentRect::FragmentRect(int firstZ, int firstN, int secondZ, int secondN)
    : z0(std::max(firstZ, 1)), z1(std::max(secondZ, 1)), n0(std::max(firstN, 0)), n1(std::max(secondN, 0))
{
}
