#include "platform/halfnumber.h"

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
