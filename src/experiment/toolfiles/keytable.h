#pragma once

#include "nucdata/proj.h"

#include <functional>
#include <string>
#include <vector>

class BEAM;
class Compound;
class ProfileFile;

// The settings file of a stand-alone tool, as a table that binds each key to its variable. The same table reads and
// writes:
//
//     KeyTable keys;
//     keys.Section("geometry").Number("Radius", radius_mm, "%.3f").Whole("view", view, 0, 4);
//     const std::string fault = keys.Read(path);
//
// A missing key leaves its variable alone, a text that is no number reads as 0. Reading ends at the first value that
// is refused, so read into a copy.
class KeyTable {
public:
    static constexpr const char* CannotOpen = "error: open file";
    static constexpr double Largest = 1e100;

    KeyTable& Section(const std::string& name);    // of the keys that follow
    KeyTable& Number(const std::string& key, double& value, const char* format, double low = -Largest);
    KeyTable& PositiveNumber(const std::string& key, double& value, const char* format);
    KeyTable& Whole(const std::string& key, int& value, int low = -1000000, int high = 1000000);
    KeyTable& Flag(const std::string& key, bool& value);
    KeyTable& Text(const std::string& key, std::string& value);
    KeyTable& Material(Compound& material);
    KeyTable& Nucleus(Celement& nucleus);            // Z and N
    KeyTable& Ion(Cproj& ion, IntensityUnit unit);    // Z, N, Q, Energy and Intensity
    KeyTable& Vector(BEAM& beam);                     // X, T, Y, P, L and D

    std::string Read(const std::string& path) const;    // "", CannotOpen, or the key that is refused and why
    bool Write(const std::string& path) const;          // a new file, with these keys alone

private:
    struct Entry {
        std::string section;
        std::function<std::string(const ProfileFile&)> read;
        std::function<void(ProfileFile&)> write;
    };
    KeyTable& Key(const std::string& key, std::function<std::string(const std::string&)> take,
                  std::function<std::string()> print);
    KeyTable& Then(std::function<std::string(const ProfileFile&)> finish);    // behind the keys read so far

    std::string section;
    std::vector<Entry> entries;
};
