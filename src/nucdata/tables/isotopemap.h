#pragma once

#include "nucdata/element.h"

#include <string>
#include <vector>

// Does a nucleus exist, and how does it decay? The chart of nuclides and all calculations over areas of it ask here.

namespace IsotopeCode {
constexpr int None = 0, Stable = 1, Unbound = 15, Unknown = 16, Reachable = 17, Count = 19;
}
extern const char* const DecayModeNames[IsotopeCode::Count];    // by code: "Doesn't exist!", "Stable", ...

// A code for every nucleus of the chart; a code above 0 marks a nucleus that is known.
class IsotopeMap {
public:
    IsotopeMap() : codes((MaxZ + 1) * (MaxN + 1), '0') {}

    // 0 outside the chart, -1 for the photon (Z = N = 0).
    int Get(int Z, int N) const
    {
        if (Z < 0 || Z > MaxZ || N < 0 || N > MaxN) return 0;
        return Z == 0 && N == 0 ? -1 : codes[Z * (MaxN + 1) + N] - '0';
    }
    void Set(int Z, int N, int code);    // a nucleus outside the chart is ignored

    // Text files of 201 words, one for each Z, with a character for each N. Read returns the number of cells taken,
    // -1 for a file that cannot be opened; the map then stays as it was.
    int Read(const std::string& path);
    bool Write(const std::string& path) const;

private:
    std::vector<char> codes;
};

// The maps of the program: known isotopes, the history of their discovery, and one of the user's choice. The first two
// are read at first use; 1 when reading went well, -1 without a file.
const IsotopeMap& KnownIsotopes();
IsotopeMap& ChosenIsotopes();
int ReadIsotopeTable();
int ReadDiscoveryTable();
int ReadIsotopeMapFile(const std::string& path);
bool WriteIsotopeTable();
bool WriteDiscoveryTable();

int GetIsotopeCodeZN(int Z, int N);
int GetDiscoveryCodeZN(int Z, int N);
int GetMapCodeZN(int Z, int N);
inline int GetIsotopeCode(const Celement& nucleus) { return GetIsotopeCodeZN(nucleus.GetZ(), nucleus.GetN()); }
int GetShownIsotopeCode(const Celement& nucleus);    // 0 also for unbound and unknown ones that the options hide
inline int GetDiscoveryCode(const Celement& nucleus) { return GetDiscoveryCodeZN(nucleus.GetZ(), nucleus.GetN()); }
inline int GetMapCode(const Celement& nucleus) { return GetMapCodeZN(nucleus.GetZ(), nucleus.GetN()); }
void SetIsotopeCode(const Celement& nucleus, int code);
void SetDiscoveryCode(const Celement& nucleus, int code);

// Fills the map of the user's choice with the known isotopes and those unknown ones of which the facility would make
// more than the given number in so many days. Returns what reading its list of rates gave: below 1 failed.
int MarkReachableIsotopes(double days, double events);
