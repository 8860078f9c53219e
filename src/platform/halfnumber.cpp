#include "platform/halfnumber.h"

#include "platform/files.h"
#include "platform/text.h"

#include <algorithm>
#include <charconv>
#include <cstring>

std::string FindHalfNumber(const std::string& line, int most)
{
    std::string word;
    const char* next = line.c_str();
    while (most-- > 0 && (next = ScanWord(word, next)) && ReadNumber(word)) {
        const char* const first = word.c_str() + (word[0] == '+');
        double read;
        const char* const rest = std::from_chars(first, word.c_str() + word.size(), read).ptr;
        if (*rest && std::strcmp(rest, ";") != 0) return word;
        if (*next != '(' || word.find('.') == word.npos) continue;
        const std::string error(next, std::min(std::strcspn(next, ")") + 1, std::strlen(next)));
        if (error.find('.') == error.npos) return word + error;
    }
    return {};
}

// A number written with a decimal comma. Commas also separate numbers, but then they do so from the start of the line.
static std::string FindDecimalComma(const std::string& line)
{
    const auto isDigit = [&](std::size_t i) { return i < line.size() && line[i] >= '0' && line[i] <= '9'; };
    const std::size_t first = line.find_first_of(" \t,|", line.find_first_of("0123456789"));
    if (first == std::string::npos || line[first] == ',') return {};
    const std::size_t comma = line.find(',', first);
    if (comma == std::string::npos || !isDigit(comma - 1) || !isDigit(comma + 1)) return {};
    const std::size_t start = line.find_last_of(" \t|", comma) + 1, end = line.find_first_of(" \t|", comma);
    const std::string word = line.substr(start, end == std::string::npos ? end : end - start);
    return word.find('.') == std::string::npos ? word : std::string();    // two numbers with a point each
}

// The same for an angle and its value. "60,3" are two numbers, but "30,5 2,1" are not four.
static std::string FindDecimalCommaInPair(const std::string& line)
{
    std::string words[2];
    size_t at = 0;
    for (std::string& word : words) {
        at = line.find_first_not_of(" \t|", at);
        if (at == std::string::npos) return {};
        const size_t end = std::min(line.find_first_of(" \t|", at), line.size());
        word = line.substr(at, end - at);
        at = end;
    }
    if (!ReadNumber(words[0]) || !ReadNumber(words[1])) return {};    // words of a comment
    for (const std::string& word : words) {
        const size_t comma = word.find(',');
        if (comma != std::string::npos && comma + 1 < word.size() && word.find('.') == std::string::npos) return word;
    }
    return {};
}

std::string FindRowFault(const std::string& line, int most)
{
    const std::string half = FindHalfNumber(line, most);
    if (!half.empty()) return "\"" + half + "\" is not a number.";
    // Behind the numbers come remarks.
    std::size_t end = 0;
    for (int i = 0; i < most; ++i) end = line.find_first_of(" \t|", line.find_first_not_of(" \t|", end));
    const std::string row = line.substr(0, end);
    std::string word = most == 2 ? FindDecimalCommaInPair(row) : FindDecimalComma(row);
    if (word.empty()) return {};
    const std::string fault = "\"" + word + "\" is not a number (write ";
    return fault + word.replace(word.find(','), 1, ".") + ").";
}

RowComplaints::RowComplaints(const std::string& path) : name(ExtractFileName(path, true)) {}

void RowComplaints::Add(int line, const std::string& why)
{
    if (++count <= 10) text += name + Format(", line %d: ", line) + why + "\n";
}

std::string RowComplaints::Text() const { return text + (count > 10 ? Format("%d lines were left out.\n", count) : ""); }
