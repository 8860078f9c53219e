#pragma once

#include <optional>
#include <string>
#include <utility>
#include <vector>

// Settings files: "[section]" lines, "key=value" lines, ";" begins a comment line. Names compare without regard to
// case. A writer changes only its own keys; everything else in the file stays, in its order.
//
//     ProfileFile file = ProfileFile::Load(path);
//     file.Set("Scheme", "Width", "6");
//     if (!file.Save(path)) ...

class ProfileFile {
public:
    // A missing file is an empty one. One that is there and cannot be read is never saved over.
    static ProfileFile Load(const std::string& path);
    static ProfileFile Parse(const std::string& text);

    std::optional<std::string> Get(const std::string& section, const std::string& key) const;
    std::optional<double> GetNumber(const std::string& section, const std::string& key) const;
    void Set(const std::string& section, const std::string& key, const std::string& value);
    void Remove(const std::string& section, const std::string& key);
    bool Save(const std::string& path) const;
    std::string Text() const;

    // Every key of a section with its value, in file order.
    std::vector<std::pair<std::string, std::string>> GetSection(const std::string& section) const;
    std::vector<std::string> GetSections() const;

private:
    struct Line {
        std::string text, key, value;    // key is empty for comments and other lines
    };
    struct Section {
        std::string name;
        std::vector<Line> lines;
    };
    std::vector<Section> m_sections;     // the first has no name: lines before the first header
    bool m_isUnread = false;
};

// One key of a file; the default when the key is missing or its value is no number.
int ReadProfileInt(const std::string& section, const std::string& key, int standard, const std::string& file);
double ReadProfileDouble(const std::string& section, const std::string& key, double standard, const std::string& file);
std::string ReadProfileText(const std::string& section, const std::string& key, const std::string& standard,
                            const std::string& file);
bool WriteProfileText(const std::string& section, const std::string& key, const std::string& value,
                      const std::string& file);
