#include "utilities/fortran/fortranlines.h"

#include "platform/text.h"

#include <algorithm>
#include <sstream>

namespace Fortran {

namespace {

// Adds a line to its statement: small letters and no blanks, which mean nothing in FORTRAN. Quoted texts stay, also over
// the end of a line. An "!" ends the line.
void Squeeze(const std::string& line, std::string& text, char& quote)
{
    for (char c : line) {
        if (quote) {
            text += c;
            if (c == quote) quote = 0;
        } else if (c == '!') {
            break;
        } else if (!std::isspace(static_cast<unsigned char>(c))) {
            if (c == '\'' || c == '"') quote = c;
            text += static_cast<char>(std::tolower(static_cast<unsigned char>(c)));
        }
    }
}

// Behind a tab among the first columns the statement begins, or a digit that continues the one before.
std::string ExpandTab(std::string line)
{
    const size_t tab = line.find('\t');
    if (tab > 5) return line;
    const std::string rest = line.substr(tab + 1);
    line.resize(tab);
    line.resize(!rest.empty() && rest[0] >= '1' && rest[0] <= '9' ? 5 : 6, ' ');
    return line + rest;
}

bool IsFixedComment(const std::string& line) { return line.find_first_of("cCdD*!") == 0; }

// Without its mark, which may be the first letter of a word. A "\\" at the end would go on over the next line of C.
std::string CommentText(std::string line)
{
    const bool isWord = line.size() > 1 && std::isalpha(static_cast<unsigned char>(line[0])) && std::isalpha(static_cast<unsigned char>(line[1]));
    if (!line.empty() && !isWord) line.erase(0, line.find_first_not_of(line[0]));
    line.resize(line.find_last_not_of("\\ \t") + 1);
    return Trim(line);
}

bool IsFixedForm(const std::vector<std::string>& lines)
{
    return std::ranges::all_of(lines, [](const std::string& line) {
        if (line.empty() || line[0] == '#' || IsFixedComment(line)) return true;
        const std::string statement = Trim(line.substr(0, std::min<size_t>(line.find('!', 6), 72)));
        return line.find_first_not_of(" 0123456789") >= 5 && (statement.empty() || statement.back() != '&');
    });
}

}  // namespace

std::vector<Statement> ReadStatements(const std::string& source)
{
    std::vector<std::string> lines;
    std::istringstream in(source);
    for (std::string line; std::getline(in, line);) {
        line.resize(line.find_last_not_of(" \t\r") + 1);
        lines.push_back(ExpandTab(line));
    }
    const bool fixed = IsFixedForm(lines);

    std::vector<Statement> all;
    constexpr size_t none = std::string::npos;
    size_t last = none;      // the statement that may go on, behind comments and blank lines too
    char quote = 0;          // of a text that is still open there
    bool continued = false;  // in free form
    for (const std::string& line : lines) {
        const std::string whole = Trim(line);
        const bool sixth = fixed && line.size() > 5 && line[5] != ' ' && line[5] != '0' && !IsFixedComment(line);
        if (whole.empty() || (fixed ? IsFixedComment(line) || (whole[0] == '!' && !sixth) : whole[0] == '!')) {
            all.push_back({0, "", CommentText(whole), true});
            continue;
        }
        std::string part = whole;
        if (fixed && line[0] != '#') {
            part = line.size() > 6 ? line.substr(6, 66) : "";
            part.resize(66, ' ');    // they count in a text
        }
        const std::string labelText = fixed ? Trim(line.substr(0, 5)) : whole.substr(0, whole.find_first_not_of("0123456789"));
        if (last != none && (fixed ? sixth && labelText.empty() : continued)) {
            if (!fixed && part[0] == '&') part.erase(0, 1);
            all[last].original += " " + Trim(part);
        } else {
            Statement next;
            for (char c : labelText.substr(0, 5))
                if (IsDigit(c)) next.label = 10 * next.label + (c - '0');
            if (!fixed) part.erase(0, labelText.size());
            next.original = Trim(part);
            if (sixth) next.text = '?', next.original = whole;    // neither a label nor a continuation
            last = all.size();
            quote = 0;
            all.push_back(next);
        }
        std::string& text = all[last].text;
        Squeeze(part, text, quote);
        continued = !fixed && !text.empty() && text.back() == '&';
        if (continued) text.pop_back();
    }
    return all;
}

size_t FindClosing(const std::string& text, size_t open)
{
    int depth = 0;
    char quote = 0;
    for (size_t i = open; i < text.size(); ++i) {
        if (quote) {
            if (text[i] == quote) quote = 0;
        } else if (text[i] == '\'' || text[i] == '"') {
            quote = text[i];
        } else if (text[i] == '(') {
            ++depth;
        } else if (text[i] == ')' && --depth == 0) {
            return i;
        }
    }
    return std::string::npos;
}

std::vector<std::string> SplitOutside(const std::string& text, char separator)
{
    std::vector<std::string> parts(1);
    for (size_t i = 0; i < text.size(); ++i) {
        size_t end = i;
        if (text[i] == '(') end = FindClosing(text, i);
        if (text[i] == '\'' || text[i] == '"') end = text.find(text[i], i + 1);
        if (end == std::string::npos) end = text.size() - 1;
        if (text[i] == separator)
            parts.emplace_back();
        else
            parts.back() += text.substr(i, end - i + 1);
        i = end;
    }
    if (parts.size() == 1 && parts[0].empty()) parts.clear();
    return parts;
}

bool IsNumber(const std::string& text) { return !text.empty() && std::ranges::all_of(text, IsDigit); }

std::string LeadingName(const std::string& text)
{
    return {text.begin(), std::ranges::find_if_not(text, IsNameLetter)};
}

std::vector<std::string> ListNames(const std::string& formula)
{
    std::vector<std::string> names;
    for (size_t i = 0; i < formula.size(); ++i) {
        const std::string name = LeadingName(formula.substr(i));
        if (!name.empty() && !IsDigit(name[0])) names.push_back(name);
        i += name.size();
    }
    return names;
}

}  // namespace Fortran
