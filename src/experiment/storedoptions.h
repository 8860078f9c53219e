#pragma once

#include "experiment/windowsettings.h"
#include "platform/options.h"
#include "platform/paths.h"

#include <limits>
#include <optional>
#include <string>
#include <variant>
#include <vector>

// Everything that options file, application settings and documents store as keys with one value. The tables of
// storedoptions.cpp bind each key to its field; readers and writers of all three files go through them.

struct StoredOptions : SettingsRecord, WindowSettings {
    PathTable paths;

    // Choices that belong to the mass service and to the list of user cross sections.
    int massFormula = 2, massDataBase = 0, massMethod = 0;
    int csAppendOverwrite = 0, csAttachedInside = 1, csShowInPlot = 1, csChi2 = 0;
};

StoredOptions CollectStoredOptions();                     // the present ones of the program
void ApplyStoredOptions(const StoredOptions& stored);     // they become the present ones

// A field of the record: the same function finds it in the options read and in the defaults.
template <class T>
using FieldOf = T& (*)(StoredOptions&);
using Field = std::variant<FieldOf<int>, FieldOf<double>, FieldOf<std::string>, FieldOf<Colour>, FieldOf<DateDMY>>;

struct OptionKey {
    const char* key;
    const char* documentKey;                              // "" the same, null: not in documents
    Field field;
    const char* format = "";                              // "": %d, %.7g or %s by type
    double low = -std::numeric_limits<double>::infinity();    // a number outside is replaced by the default
    double high = std::numeric_limits<double>::infinity();
    bool anySection = false;                              // also taken from sections that have no key of this name
    std::string PathTable::*folder = nullptr;             // the name is stored relative to this folder
    std::optional<double> standard = {};                  // for a missing key, where it is not the default of the record
    bool raise = false;                                   // a number below the limit becomes the limit

    std::string Print(StoredOptions& from) const;
    // False: the text has no value of this kind.
    bool Parse(const std::string& text, StoredOptions& to) const;
    std::string FindFault(const std::string& text) const;    // why Parse did not take it
    void SetDefault(StoredOptions& to) const;
    const char* DocumentName() const { return documentKey && *documentKey ? documentKey : key; }
};

struct OptionSection {
    const char* name;
    int changeBit;                                        // from 32 on: of the second word
    std::vector<OptionKey> keys;
};

const std::vector<OptionSection>& OptionsFileSections();
const std::vector<OptionSection>& AppIniSections();
