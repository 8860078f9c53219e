/*
 * Parses settings text into sections of lines, each line keeping its raw text beside the key and
 * value taken from it, so that lines nobody sets are written back as they were read. Load hands
 * the file's text to Parse, the getters and setters work on m_sections, and Save writes what
 * Text() puts together. The free functions at the end load the file anew on each call, so they see
 * changes made by others, and several reads in a row cost several loads.
 */
#include "platform/profile.h"

#include <unistd.h>

#include <algorithm>
#include <cerrno>

#include "platform/files.h"
#include "platform/text.h"

namespace {

std::string WithoutQuotes(std::string value)
{
    // The size test keeps a lone quote from counting as both the opening and the closing one. One
    // pair goes, inner pairs stay.
    if (value.size() > 1 && value.front() == '"' && value.back() == '"') {
        return value.substr(1, value.size() - 2);
    }
    return value;
}

// As it must stand in the file so that it reads back the same.
std::string AsValue(std::string value)
{
    // A line break inside the value would end the line on reading and make a separate line of the
    // remainder.
    std::replace_if(value.begin(), value.end(), [](char c) { return c == '\n' || c == '\r'; }, ' ');
    // Parse strips outer blanks and one pair of quotes. A value that would lose something that way
    // gets an extra pair to lose instead: a value with a leading blank is quoted and comes back
    // with its blank.
    if (value != Trim(value) || value != WithoutQuotes(value)) {
        return '"' + value + '"';
    }
    return value;
}

}  // namespace

ProfileFile ProfileFile::Load(const std::string& path)
{
    const std::optional<std::string> text = ReadTextFile(path);
    ProfileFile file = Parse(text.value_or(""));
    // No text although the file exists means that it could not be read. The object is then as
    // empty as for a missing file, and this flag alone tells Save the difference.
    file.m_isUnread = !text && access(path.c_str(), F_OK) == 0;
    return file;
}

ProfileFile ProfileFile::Parse(const std::string& text)
{
    ProfileFile file;
    // The unnamed section must exist before the first line, because lines go to back(). Text() and
    // GetSections() also count on it being at index 0.
    file.m_sections.emplace_back();
    for (LineReader lines(text); lines.Next();) {
        Line line;
        line.text = lines.line;
        const std::string content = Trim(line.text);
        const size_t equal = content.find('=');
        // A line with "[" but no "]" is no header and goes on below, where it can still be a key
        // if it has an equal sign.
        if (content.starts_with('[') && content.find(']') != content.npos) {
            file.m_sections.push_back({Trim(content.substr(1, content.find(']') - 1)), {}});
            continue;
        }
        // The first equal sign splits, so "a=b=c" is key "a" with value "b=c".
        if (!content.starts_with(';') && equal != content.npos) {
            line.key = Trim(content.substr(0, equal));
            line.value = WithoutQuotes(Trim(content.substr(equal + 1)));
        }
        file.m_sections.back().lines.push_back(std::move(line));
    }
    return file;
}

std::optional<std::string> ProfileFile::Get(const std::string& section, const std::string& key) const
{
    // A file may have several sections of one name. All are searched in file order and the first
    // match wins.
    for (const Section& candidate : m_sections) {
        if (SameText(candidate.name, section)) {
            for (const Line& line : candidate.lines) {
                if (!line.key.empty() && SameText(line.key, key)) {
                    return line.value;
                }
            }
        }
    }
    return std::nullopt;
}

std::optional<double> ProfileFile::GetNumber(const std::string& section, const std::string& key) const
{
    const std::optional<std::string> value = Get(section, key);
    return value ? ReadNumber(*value) : std::nullopt;
}

void ProfileFile::Set(const std::string& section, const std::string& key, const std::string& value)
{
    // The value is kept as Parse would read it back, not as it was passed, so the comparison below
    // also holds for values that AsValue had to change.
    const Line fresh{key + "=" + AsValue(value), key, WithoutQuotes(AsValue(value))};
    Section* home = nullptr;
    for (Section& candidate : m_sections) {
        if (SameText(candidate.name, section)) {
            for (Line& line : candidate.lines) {
                if (!line.key.empty() && SameText(line.key, key)) {
                    // An equal value leaves the line alone and so keeps its spelling: "Width = 6"
                    // stays as it is when 6 is set again.
                    if (line.value != fresh.value) {
                        line = fresh;
                    }
                    return;
                }
            }
            // The first section of that name takes a new key, but the search goes on, since a
            // later one of the same name may already hold the key.
            home = home ? home : &candidate;
        }
    }
    if (home == nullptr) {
        // A default-constructed object has no sections. Without the unnamed one in front, the new
        // section would land at index 0 and Text() would leave out its header.
        if (m_sections.empty()) {
            m_sections.emplace_back();
        }
        std::vector<Line>& before = m_sections.back().lines;
        if (m_sections.size() > 1 && (before.empty() || !before.back().text.empty())) {
            before.emplace_back();
        }
        // This may move the sections in memory, so "before" must not be used from here on.
        home = &m_sections.emplace_back(Section{section, {}});
    }
    // Behind the last key, before the empty lines that lead to the next section.
    auto place = home->lines.end();
    while (place != home->lines.begin() && Trim(std::prev(place)->text).empty()) {
        --place;
    }
    home->lines.insert(place, fresh);
}

void ProfileFile::Remove(const std::string& section, const std::string& key)
{
    for (Section& candidate : m_sections) {
        if (SameText(candidate.name, section)) {
            // Duplicates go too, in all sections of that name; otherwise Get would find the next
            // one. The test for an empty key spares comments and blank lines.
            std::erase_if(candidate.lines, [&](const Line& line) { return !line.key.empty() && SameText(line.key, key); });
        }
    }
}

std::string ProfileFile::Text() const
{
    std::string text;
    for (size_t i = 0; i < m_sections.size(); ++i) {
        if (i > 0) {
            text += "[" + m_sections[i].name + "]\r\n";
        }
        for (const Line& line : m_sections[i].lines) {
            text += line.text + "\r\n";
        }
    }
    return text;
}

bool ProfileFile::Save(const std::string& path) const
{
    if (m_isUnread) {
        // No system call has failed here, so the reason is set by hand for callers that report
        // errno.
        errno = EACCES;
        return false;
    }
    return WriteWholeFile(path, Text());
}

std::vector<std::pair<std::string, std::string>> ProfileFile::GetSection(const std::string& section) const
{
    // Unlike Get, this also returns repeated keys, each with its own value.
    std::vector<std::pair<std::string, std::string>> keys;
    for (const Section& candidate : m_sections) {
        if (SameText(candidate.name, section)) {
            for (const Line& line : candidate.lines) {
                if (!line.key.empty()) {
                    keys.emplace_back(line.key, line.value);
                }
            }
        }
    }
    return keys;
}

std::vector<std::string> ProfileFile::GetSections() const
{
    std::vector<std::string> names;
    for (size_t i = 1; i < m_sections.size(); ++i) {
        names.push_back(m_sections[i].name);
    }
    return names;
}

int ReadProfileInt(const std::string& section, const std::string& key, int standard, const std::string& file)
{
    // A missing key becomes "", which ReadInteger rejects like any text without a number, so one
    // default serves both cases.
    return ReadInteger(ProfileFile::Load(file).Get(section, key).value_or("")).value_or(standard);
}

double ReadProfileDouble(const std::string& section, const std::string& key, double standard, const std::string& file)
{
    return ProfileFile::Load(file).GetNumber(section, key).value_or(standard);
}

std::string ReadProfileText(const std::string& section, const std::string& key, const std::string& standard,
                            const std::string& file)
{
    return ProfileFile::Load(file).Get(section, key).value_or(standard);
}

bool WriteProfileText(const std::string& section, const std::string& key, const std::string& value,
                      const std::string& file)
{
    ProfileFile profile = ProfileFile::Load(file);
    // A missing key equals no value, not even "", so setting an empty text for a new key still
    // writes the line.
    if (profile.Get(section, key) == value) return true;    // it stands there already
    profile.Set(section, key, value);
    return profile.Save(file);
}
