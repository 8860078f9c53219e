/*
 * Splits a document's text into sections, keys and the rows below them, and writes the same layout
 * back. KeyExchange lets one sequence of calls serve reading, writing and counting: Section sets
 * the place, then a call for a key writes the present value if there is a writer, tallies the key
 * if counted is set, and replaces the value if sections holds it. The parsed parts are views into
 * the text given to ParseSections, so that text must outlive them. The tally in names has to be
 * complete before reading, as the lookup beyond the current section relies on it.
 */
#include "experiment/documenttext.h"

#include "platform/files.h"
#include "platform/novalue.h"
#include "platform/text.h"

#include <algorithm>

std::string DocumentKey::Text() const
{
    const size_t start = value.find_first_not_of(" \t");
    // Unquoted, a value ends at the first semicolon, where the unit and comment begin.
    if (start == value.npos || value[start] != '"') return Trim(value.substr(0, value.find(';')));
    std::string text;
    for (size_t i = start + 1; i < value.size(); ++i) {
        // A doubled quote stands for one, a single one ends the text: "a""b" ; note gives a"b.
        // Without a closing quote the rest of the line is taken.
        if (value[i] == '"' && (i + 1 == value.size() || value[++i] != '"')) break;
        text += value[i];
    }
    return text;
}

const DocumentKey* DocumentSection::Find(std::string_view key) const
{
    // Searched from the back, so of duplicate keys the last one counts.
    const auto found = std::find_if(keys.rbegin(), keys.rend(), [&](const DocumentKey& k) { return SameText(k.name, key); });
    return found == keys.rend() ? nullptr : &*found;
}

std::vector<DocumentSection> ParseSections(std::string_view text)
{
    constexpr const char* Blanks = " \t\r";
    std::vector<DocumentSection> sections;
    for (size_t start = 0; start < text.size();) {
        const size_t end = std::min(text.find('\n', start), text.size());
        const std::string_view line = text.substr(start, end - start);
        // A line starting with a semicolon is never a key, even with an equals sign in it; below a
        // key it joins the rows.
        const size_t equal = line.starts_with(';') ? line.npos : line.find('=');
        if (line.starts_with('[') && line.find(']') != line.npos) {
            sections.push_back({line.substr(1, line.find(']') - 1), {}});
        } else if (sections.empty()) {
            // the banner
        } else if (equal != line.npos) {
            std::string_view name = line.substr(0, equal);
            name.remove_prefix(std::min(name.find_first_not_of(Blanks), name.size()));
            name = name.substr(0, name.find_last_not_of(Blanks) + 1);
            std::string_view value = line.substr(equal + 1);
            value = value.substr(0, value.find_last_not_of(Blanks) + 1);
            // The empty view marks where the next line starts, for the rows to grow from. Without
            // the min, a last line lacking its line end would put the position past the text and
            // substr would throw.
            sections.back().keys.push_back({name, value, text.substr(std::min(end + 1, text.size()), 0)});
        } else if (!sections.back().keys.empty()) {
            std::string_view& rows = sections.back().keys.back().rows;
            // Stretches the view from its start to the end of this line, so blank lines and line
            // ends between rows stay in it.
            rows = {rows.data(), size_t(text.data() + end - rows.data())};
        }
        start = end + 1;
    }
    return sections;
}

// ---- writing

void DocumentWriter::Section(const std::string& name) { text += "\r\n[" + name + "]\r\n"; }

void DocumentWriter::Key(const std::string& name, const std::string& value, const std::string& unit,
                         const std::string& comment)
{
    const size_t start = text.size();
    if (unit.empty() && comment.empty()) {
        AppendFormat(text, "%-25s= %s", name.c_str(), value.c_str());
    } else {
        AppendFormat(text, "%-25s= %-24s; %-8s %s", name.c_str(), value.c_str(), unit.c_str(), comment.c_str());
    }
    text.resize(std::max(text.find_last_not_of(' ') + 1, start));
    text += "\r\n";
}

// A row must not contain an equals sign unless it starts with a semicolon, or ParseSections takes
// it for a new key.
void DocumentWriter::Row(std::string_view row)
{
    text += row.substr(0, row.find_last_not_of(' ') + 1);
    text += "\r\n";
}

std::string DocumentWriter::Protect(std::string text)
{
    // The test for c >= 0 spares bytes above 127, which are negative where char is signed.
    std::replace_if(text.begin(), text.end(), [](char c) { return c >= 0 && c < ' '; }, ' ');    // line ends and tabs
    if (text.find_first_of(";\"") == text.npos && text == Trim(text)) return text;
    // Continues two further on, past the inserted quote and the original: 5" tube becomes "5""
    // tube".
    for (size_t quote = text.find('"'); quote != text.npos; quote = text.find('"', quote + 2)) text.insert(quote, 1, '"');
    return '"' + text + '"';
}

// ---- keys and variables

void KeyExchange::Section(const char* name)
{
    section = name;
    if (writer) writer->Section(prefix + name);
    if (counted) counted->sections.insert(LowerCase(name));
}

const DocumentKey* KeyExchange::Find(const char* key)
{
    if (counted) ++counted->keys[LowerCase(key)];
    if (!sections) return nullptr;
    const auto home = sections->find(LowerCase(section));
    if (home != sections->end()) {
        if (const DocumentKey* found = home->second->Find(key)) return found;
    }
    // Another section may supply the key only if its name was tallied exactly once. With a count
    // of 2 it could belong to either place, and the value would be taken from the wrong one.
    const auto count = names->keys.find(LowerCase(key));
    if (count == names->keys.end() || count->second != 1) return nullptr;
    for (const auto& other : *sections) {
        if (const DocumentKey* found = other.second->Find(key)) return found;
    }
    return nullptr;
}

// Nothing is returned when the key is absent or no sections are set, and the callers then keep the
// present value.
std::optional<std::string> KeyExchange::Line(const char* key, const std::string& present, const char* unit,
                                             const char* comment)
{
    if (writer) writer->Key(key, present, unit, comment);
    const DocumentKey* found = Find(key);
    return found ? std::optional(found->Text()) : std::nullopt;
}

bool KeyExchange::Numbers(const char* key, const std::string& present, const std::vector<KeyValue>& values,
                          const char* unit, const char* comment)
{
    const auto text = Line(key, present, unit, comment);
    if (text) Complain(key, TakeAllValues(*text, values));
    // When writing, the present values are checked too, so a fault is reported though the value is
    // still written.
    for (size_t i = 0; writer && i < values.size(); ++i) Complain(key, values[i].FindFault());
    return text.has_value();
}

void KeyExchange::Number(const char* key, double& value, Limits limits, const char* unit, const char* comment,
                         const char* format)
{
    const auto text = Line(key, PrintFaithfully(format, FiniteOrNoValue(value)), unit, comment);
    if (text) Complain(key, KeyValue(value, limits).Take(*text));
    if (writer) Complain(key, KeyValue(value, limits).FindFault());
}

void KeyExchange::Complain(const char* key, const std::string& fault)
{
    if (fault.empty()) return;
    if (sections) {
        const auto home = sections->find(LowerCase(section));
        // Uses the section's spelling in the file, not the lower-case one it is looked up by.
        problems += home == sections->end() ? "" : "[" + std::string(home->second->name) + "] ";
    }
    problems += std::string(key) + ": " + fault + "\n";
}

// Needs both sections and names, so it is for reading only, after the tally.
void KeyExchange::ComplainAboutUnknownSections()
{
    for (const auto& [name, section] : *sections) {
        if (!names->sections.count(name)) problems += "[" + std::string(section->name) + "] is unknown to this version\n";
    }
}

void KeyExchange::Int(const char* key, int& value, const char* comment, int low, int high)
{
    const auto text = Line(key, std::to_string(value), "", comment);
    if (text) Complain(key, KeyValue(value, {double(low), double(high)}).Take(*text));
}

void KeyExchange::Switch(const char* key, bool& value, const char* comment)
{
    // Starts from the present state, so an absent key leaves the switch alone; a nonzero code
    // turns it on.
    int code = value;
    Int(key, code, comment);
    value = code != 0;
}

void KeyExchange::Text(const char* key, std::string& value, const char* comment)
{
    // Protect puts quotes around text with semicolons, quotes or outer blanks, which
    // DocumentKey::Text removes again.
    if (const auto text = Line(key, DocumentWriter::Protect(value), "", comment)) value = *text;
}

void KeyExchange::FileName(const char* key, std::string& value, const std::string& folder)
{
    // An empty name is written as NULL and turned back into an empty one on reading.
    std::string name = value.empty() ? "NULL" : RelativePath(value, folder);
    // A path starting with a slash keeps its slashes; others are written with backslashes.
    if (name[0] != '/') std::replace(name.begin(), name.end(), '/', '\\');
    Text(key, name);
    if (IsReading()) value = name == "NULL" ? "" : name;
}

void KeyExchange::WriteRows(std::string_view rows)
{
    for (LineReader lines(rows); writer && lines.Next();) writer->Row(lines.line);
}

std::string_view KeyExchange::ReadRows(const char* key)
{
    // Skips Find when there are no sections, since it would tally a key already passed to Line a
    // second time and so bar it from the search in other sections.
    const DocumentKey* found = sections ? Find(key) : nullptr;
    return found ? found->rows : std::string_view();
}
