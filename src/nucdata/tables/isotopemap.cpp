/*
 * Keeps maps that give each nuclide, by Z and N, a one-character code for its decay mode or
 * discovery, and reads and writes them as text. The known and the discovery map are loaded at
 * first use, from the user's directory or else from the program's; the chosen map starts without a
 * file and is filled by ReadIsotopeMapFile. Setting a code changes the map in memory only, and the
 * Write functions put it into the user's file. In text and memory alike a row is one Z and a
 * column one N.
 */
#include "nucdata/tables/isotopemap.h"

#include "platform/files.h"
#include "platform/options.h"
#include "platform/paths.h"

#include <algorithm>
#include <sstream>

// The code is the index, so the order must follow IsotopeCode.
const char* const DecayModeNames[IsotopeCode::Count] = {
    "Doesn't exist!", "Stable", "Beta+ decay", "Beta- decay", "Beta+ and Beta- decay", "Alpha decay",
    "Alpha and Beta+ decay", "Alpha and Beta- decay", "Proton decay", "Proton and Beta+ decay",
    "Proton and Alpha decay", "Spontaneous fission", "SF and Beta+ decay", "SF and Beta- decay", "SF and Alpha decay",
    "Unbound", "Unknown", "Beta- and Beta-n decay", "Beta+ and Beta+p decay"};

namespace {

// N runs from 0 to MaxN, hence one more; the cell of Z and N is at Z * Columns + N.
constexpr int Columns = MaxN + 1;

std::string UserMapPath(const char* name) { return Paths().userBinDir + "/" + name; }

// A calculation that runs without the program's start takes the maps as they were delivered.
IsotopeMap FirstRead(const char* name)
{
    IsotopeMap map;
    // Only a file that cannot be read leads to the delivered one; an empty one in the user's
    // directory counts as read.
    if (map.Read(UserMapPath(name)) < 0) map.Read(Paths().programBinDir + "/" + name);
    return map;
}

const char* const KnownFile = "table2016.iso";
const char* const DiscoveryFile = "discovery.iso";

IsotopeMap& KnownMap()
{
    static IsotopeMap map = FirstRead(KnownFile);
    return map;
}

IsotopeMap& DiscoveryMap()
{
    static IsotopeMap map = FirstRead(DiscoveryFile);
    return map;
}

// Codes that have no name in DecayModeNames count as 0.
int KnownCode(int code) { return code < IsotopeCode::Count ? code : 0; }

}  // namespace

void IsotopeMap::Set(int Z, int N, int code)
{
    // Codes above 9 go on through the characters behind '9': 10 is ':' and 18 is 'B'. A nuclide
    // outside the map is ignored.
    if (Z >= 0 && Z <= MaxZ && N >= 0 && N <= MaxN) codes[Z * Columns + N] = static_cast<char>('0' + code);
}

int IsotopeMap::Read(const std::string& path)
{
    const std::optional<std::string> text = ReadTextFile(path);
    // Returns before the map is cleared, so a failed read leaves the former contents.
    if (!text) return -1;

    std::fill(codes.begin(), codes.end(), '0');
    std::istringstream words(*text);
    std::string word;
    int cells = 0;
    // Words are split at any white space, so a blank line is no row and does not advance Z. Rows
    // that are short or absent keep the '0' set above, and columns beyond MaxN are dropped.
    for (int Z = 0; Z <= MaxZ && words >> word; ++Z) {
        const size_t count = std::min<size_t>(word.size(), Columns);
        const auto isNoCode = [](char c) { return c < '0' || c > '~'; };
        // Characters outside '0' to '~' become '0', so that the codes cannot be negative.
        std::replace_copy_if(word.begin(), word.begin() + count, codes.begin() + Z * Columns, isNoCode, '0');
        cells += static_cast<int>(count);
    }
    return cells;
}

bool IsotopeMap::Write(const std::string& path) const
{
    std::string text;
    text.reserve((MaxZ + 1) * (Columns + 1));
    for (int Z = 0; Z <= MaxZ; ++Z) {
        // The first line stands for no element, whatever the map says of free neutrons.
        if (Z == 0) {
            text.append(Columns, '0');
        } else {
            text.append(codes.begin() + Z * Columns, codes.begin() + (Z + 1) * Columns);
        }
        text += '\n';
    }
    return WriteWholeFile(path, text);
}

const IsotopeMap& KnownIsotopes() { return KnownMap(); }

IsotopeMap& ChosenIsotopes()
{
    static IsotopeMap map;
    return map;
}

int ReadIsotopeTable() { return KnownMap().Read(UserMapPath(KnownFile)) <= 0 ? -1 : 1; }    // an empty file is none
// Unlike above, an empty file is accepted and leaves a map without codes.
int ReadDiscoveryTable() { return DiscoveryMap().Read(UserMapPath(DiscoveryFile)) < 0 ? -1 : 1; }
int ReadIsotopeMapFile(const std::string& path) { return ChosenIsotopes().Read(path); }
bool WriteIsotopeTable() { return KnownMap().Write(UserMapPath(KnownFile)); }
bool WriteDiscoveryTable() { return DiscoveryMap().Write(UserMapPath(DiscoveryFile)); }

int GetIsotopeCodeZN(int Z, int N) { return KnownCode(KnownMap().Get(Z, N)); }
int GetDiscoveryCodeZN(int Z, int N) { return KnownCode(DiscoveryMap().Get(Z, N)); }
// Passed on without the limit of KnownCode, so a chosen map may hold codes beyond the decay modes.
int GetMapCodeZN(int Z, int N) { return ChosenIsotopes().Get(Z, N); }

int GetShownIsotopeCode(const Celement& nucleus)
{
    const int code = GetIsotopeCode(nucleus);
    const bool hidden = (code == IsotopeCode::Unbound && !Options().ShowUnbound) ||
                        (code == IsotopeCode::Unknown && !Options().ShowUnknown);
    // A hidden nuclide gets the same code as one that does not exist.
    return hidden ? 0 : code;
}

void SetIsotopeCode(const Celement& nucleus, int code) { KnownMap().Set(nucleus.GetZ(), nucleus.GetN(), code); }
void SetDiscoveryCode(const Celement& nucleus, int code) { DiscoveryMap().Set(nucleus.GetZ(), nucleus.GetN(), code); }
