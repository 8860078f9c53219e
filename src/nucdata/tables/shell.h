#pragma once

#include <optional>
#include <string>

// A place in the shell model: an orbital (n, l) with j = l + 1/2 or l - 1/2.
struct SubLevel {
    int n, l, twoJ;
    int cumulative;     // nucleons up to and including this level
    int place = 0;      // of the nucleon asked for, in this level

    int GetOrbitalL() const { return l; }
    int GetCapacity() const { return twoJ + 1; }
    std::string GetText() const;    // "1 f 7/2     [3/8]"
};

// The order in which protons or neutrons fill the shells of a spherical nucleus.
namespace Shell {
std::optional<SubLevel> GetLevelOfNucleon(int number);    // 1 to 200
int CountValence(int number);                             // particles or holes up to the nearest closed shell
}
