#pragma once

#include "experiment/keyvalues.h"

#include <limits>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

// The text form of documents: "[section]" lines, lines "key = value ; unit comment", and rows that belong to the key
// before them. Names compare without regard to case.

// What was read. The views point into the text, which must outlive them.
struct DocumentKey {
    std::string_view name;
    std::string_view value;     // as it stands in the file, with unit and comment
    std::string_view rows;      // the lines behind it up to the next key

    std::string Text() const;   // the value alone, without the quotes that protect some texts
};

struct DocumentSection {
    std::string_view name;
    std::vector<DocumentKey> keys;

    const DocumentKey* Find(std::string_view key) const;    // the last one of this name; null for none
};

std::vector<DocumentSection> ParseSections(std::string_view text);

// Puts lines into their columns.
class DocumentWriter {
public:
    void Section(const std::string& name);
    void Key(const std::string& name, const std::string& value, const std::string& unit = "",
             const std::string& comment = "");
    void Row(std::string_view row);
    static std::string Protect(std::string text);    // as a value that reads back the same

    std::string text;
};

// Binds the keys of a group of sections to variables, once for reading and writing:
//
//     void DipoleKeys(KeyExchange& file, BLOCK_D& dipole)
//     {
//         file.Section("DipoleSettings");
//         file.Number("Radius", dipole.radius_m, "m", "central trajectory");
//
// When reading, a variable keeps its value where the file has no sound one, and that is told among the problems.
// When writing, the problems are the numbers that a reader will not take.
class KeyExchange {
public:
    struct Names {
        std::map<std::string, int> keys;    // sections of the group that have one
        std::set<std::string> sections;
    };
    using Sections = std::map<std::string, const DocumentSection*>;    // by name without prefix, in lower case

    KeyExchange(DocumentWriter& writer, std::string prefix) : writer(&writer), prefix(std::move(prefix)) {}
    // A key that its section lacks is taken from another section when only one of the group has a key of this name.
    KeyExchange(const Sections& sections, const Names& names) : sections(&sections), names(&names) {}
    explicit KeyExchange(Names& counted) : counted(&counted) {}    // only counts the names

    bool IsReading() const { return sections != nullptr; }
    bool IsWriting() const { return writer != nullptr; }

    void Section(const char* name);
    void Number(const char* key, double& value, const char* unit = "", const char* comment = "",
                const char* format = "%.7g")
    {
        Number(key, value, Limits(), unit, comment, format);
    }
    void Number(const char* key, double& value, Limits limits, const char* unit = "", const char* comment = "",
                const char* format = "%.7g");
    void Int(const char* key, int& value, const char* comment = "", int low = std::numeric_limits<int>::min(),
             int high = std::numeric_limits<int>::max());
    void Switch(const char* key, bool& value, const char* comment = "");
    template <class Enum>
    void Choice(const char* key, Enum& value, int last, const char* comment = "")
    {
        int code = int(value);
        Int(key, code, comment, 0, last);
        value = Enum(code);
    }
    void Text(const char* key, std::string& value, const char* comment = "");
    void FileName(const char* key, std::string& value, const std::string& folder);    // stored relative; "NULL": none

    // Several values in one line. Writes the present text; reading gives the one of the file, nothing without it.
    std::optional<std::string> Line(const char* key, const std::string& present, const char* unit = "",
                                    const char* comment = "");
    // The same for a line of numbers, which reading takes. True when the file has it.
    bool Numbers(const char* key, const std::string& present, const std::vector<KeyValue>& values, const char* unit = "",
                 const char* comment = "");
    void WriteRows(std::string_view rows);                // behind the key written last
    std::string_view ReadRows(const char* key);           // behind a key

    // For the user: a value that was not taken, and why. Nothing to tell without a fault.
    void Complain(const char* key, const std::string& fault);
    void ComplainAboutUnknownSections();
    std::string problems;    // all that was told, a line each

private:
    const DocumentKey* Find(const char* key);

    DocumentWriter* writer = nullptr;
    const Sections* sections = nullptr;
    const Names* names = nullptr;
    Names* counted = nullptr;
    std::string prefix, section;
};
