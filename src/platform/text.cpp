/*
 * Scans numbers and words from C strings, checks and formats numbers, and holds the small text
 * helpers that other code builds on. The scanners share SkipSeparators and TokenEnd and pass null
 * along once a line is used up, so calls can be chained without a test after each. Numbers are
 * read with std::from_chars, which ignores the locale. Formatted text goes through
 * AppendArguments, and TidyNumberText shortens the result where wanted.
 */
#include "platform/text.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <cmath>
#include <cstdarg>
#include <cstdio>
#include <cstring>

#include "platform/novalue.h"

namespace {

bool IsLineEnd(char c) { return c == 0 || c == '\n' || c == '\r'; }

bool IsSeparator(char c)
{
    switch (c) {
        case ' ': case '\t': case ',': case '|': case '(': case ')': case '[': case ']': case '{': case '}': return true;
        default: return false;
    }
}

bool IsBlank(char c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n'; }

// A word where a number should be. "A" and "z" fall outside this old test and read as 0; data files rely on neither.
bool IsWord(char first) { return first > 'A' && first < 'z'; }

const char* TokenEnd(const char* token)
{
    // The terminating zero counts as a line end, so the loop needs no length, but the text must be
    // zero-terminated.
    while (!IsLineEnd(*token) && !IsSeparator(*token)) {
        ++token;
    }
    return token;
}

std::string_view SkipPlus(std::string_view text)
{
    while (!text.empty() && IsBlank(text.front())) {
        text.remove_prefix(1);
    }
    // std::from_chars accepts neither leading blanks nor a plus sign. "+-5" keeps its plus and so
    // fails instead of reading as -5.
    if (text.size() > 1 && text[0] == '+' && text[1] != '-') {
        text.remove_prefix(1);
    }
    return text;
}

}  // namespace

const char* SkipSeparators(const char* cursor)
{
    if (cursor == nullptr) {
        return nullptr;
    }
    while (IsSeparator(*cursor)) {
        ++cursor;
    }
    return IsLineEnd(*cursor) ? nullptr : cursor;
}

const char* FindSeparator(const char* cursor)
{
    if (cursor == nullptr) {
        return nullptr;
    }
    cursor = TokenEnd(cursor);
    return IsLineEnd(*cursor) ? nullptr : cursor;
}

const char* ScanInt(int& value, const char* cursor)
{
    if (cursor == nullptr) {
        return nullptr;
    }
    const char* token = SkipSeparators(cursor);
    // Only separators were left on the line, which gives 0. A null cursor, above, leaves the value
    // as it was.
    if (token == nullptr) {
        value = 0;
        return nullptr;
    }
    value = int(NoValue);
    if (!IsWord(*token)) {
        const std::string_view digits = SkipPlus({token, size_t(TokenEnd(token) - token)});
        // std::from_chars does not touch the value when it fails, so "-" or a number too large for
        // int reads as 0. "12.7" reads as 12, and the cursor still moves past the whole token.
        value = 0;
        std::from_chars(digits.data(), digits.data() + digits.size(), value);
    }
    return FindSeparator(token);
}

const char* ScanDouble(double& value, const char* cursor)
{
    if (cursor == nullptr) {
        return nullptr;
    }
    // Set before the search for a token, so a line with nothing but separators left gives NoValue
    // here, where ScanInt gives 0.
    value = NoValue;
    const char* token = SkipSeparators(cursor);
    if (token != nullptr && !IsWord(*token)) {
        value = ReadNumber({token, size_t(TokenEnd(token) - token)}).value_or(0);
    }
    return FindSeparator(token);
}

const char* ScanWord(std::string& word, const char* cursor, size_t capacity)
{
    const char* token = SkipSeparators(cursor);
    if (token == nullptr) {
        return nullptr;
    }
    const char* end = TokenEnd(token);
    // The test for 0 keeps capacity - 1 from wrapping around to a huge number. A capacity of 5
    // cuts "abcdef" to "abcd".
    word.assign(token, std::min(size_t(end - token), capacity == 0 ? 0 : capacity - 1));
    // This may point at the line end rather than be null; the next scan then finds no token and
    // returns null.
    return end;
}

const char* ScanQuoted(std::string& word, const char* text)
{
    // The text must not be null here, unlike for the other scanners, and the search runs past line
    // feeds up to the terminating zero.
    const char* open = std::strchr(text, '"');
    const char* close = open ? std::strchr(open + 1, '"') : nullptr;
    if (close == nullptr) {
        return nullptr;
    }
    word.assign(open + 1, close);
    return close + 1;
}

const char* FindFieldEnd(const char* text) { return text + std::strcspn(text, ";\n"); }

std::optional<double> ReadNumber(std::string_view text)
{
    text = SkipPlus(text);
    double value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    // The error is the same for too large and too small, and value is not set. The sign of the
    // exponent decides: "1e-400" is 0, "1e400" is nothing.
    if (error == std::errc::result_out_of_range) {
        const std::string_view read(text.data(), size_t(end - text.data()));
        const bool tiny = read.find("e-") != read.npos || read.find("E-") != read.npos;
        return tiny ? std::optional(0.0) : std::nullopt;
    }
    // std::from_chars also accepts "inf" and "nan", which are no use as settings or data.
    if (error != std::errc() || !std::isfinite(value)) {
        return std::nullopt;
    }
    return value;
}

std::optional<int> ReadInteger(std::string_view text)
{
    const std::optional<double> value = ReadNumber(text);
    // The cast cuts towards zero, so the limits lie one beyond the range of int and are themselves
    // excluded: 2147483647.9 still gives 2147483647.
    if (!value || *value <= -2147483649.0 || *value >= 2147483648.0) {
        return std::nullopt;
    }
    return int(*value);
}

std::string FindNumberFault(std::string_view text, double low, double high)
{
    const std::string shown(text.substr(0, 40));
    const std::optional<double> value = ReadNumber(text);
    if (!value) {
        return shown + " is not a number";
    }
    // ReadNumber stops at a comma and would take "2,5" as 2, so a decimal comma has to be caught
    // separately. It counts as one when it follows only signs and digits and a digit comes next.
    const size_t comma = text.find_first_not_of("+-0123456789");
    if (comma != text.npos && comma + 1 < text.size() && text[comma] == ',' && std::isdigit((unsigned char)text[comma + 1])) {
        std::string right = shown;
        right[comma] = '.';
        return shown + " is not a number (write " + right + ")";
    }
    // A unit or a note may follow, but "1OO" and "1 000" are not 1.
    const std::string_view number = SkipPlus(text);
    double read;
    const char* const end = number.data() + number.size();
    // The number is read once more only to learn where it ends, which ReadNumber does not tell.
    const std::string_view rest(std::from_chars(number.data(), end, read).ptr, end);
    const std::string word = Trim(rest);
    // What follows must be set off by a blank and not begin with a digit, or be a comment: "5 mm"
    // and "5;note" pass, "5mm" does not.
    if (!word.empty() && word[0] != ';' && (!IsBlank(rest[0]) || std::isdigit((unsigned char)word[0]))) {
        return shown + " is not a number";
    }
    return *value < low ? shown + Format(" is less than %g", low) : *value > high ? shown + Format(" is more than %g", high) : "";
}

static int AppendArguments(std::string& text, const char* format, va_list arguments)
{
    char shortText[256];
    va_list again;
    // The first vsnprintf uses up the arguments, so a second pass needs its own copy.
    va_copy(again, arguments);
    const int length = std::vsnprintf(shortText, sizeof shortText, format, arguments);
    // vsnprintf returns the full length without the terminating zero even when it had to cut, so
    // 256 characters no longer fit into this buffer.
    if (length >= int(sizeof shortText)) {
        const size_t old = text.size();
        // One character more, for the zero that vsnprintf writes; pop_back takes it off again.
        text.resize(old + size_t(length) + 1);
        std::vsnprintf(text.data() + old, size_t(length) + 1, format, again);
        text.pop_back();
    } else if (length > 0) {
        text.append(shortText, size_t(length));
    }
    va_end(again);
    // Negative when the formatting failed; the text is then unchanged.
    return length;
}

std::string Format(const char* format, ...)
{
    std::string text;
    va_list arguments;
    va_start(arguments, format);
    AppendArguments(text, format, arguments);
    va_end(arguments);
    return text;
}

int AppendFormat(std::string& text, const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    const int length = AppendArguments(text, format, arguments);
    va_end(arguments);
    return length;
}

std::string TidyNumberText(std::string text, char fill)
{
    const size_t length = text.size();
    std::string tail;
    // The percent sign and then the exponent are set aside, so that only zeros of the mantissa are
    // cut, and come back at the end.
    if (!text.empty() && text.back() == '%') {
        tail = "%";
        text.pop_back();
    }

    // 1e+05 is 1e+5
    size_t exponent = text.find('E');
    if (exponent == text.npos) {
        exponent = text.find('e');
    }
    if (exponent != text.npos) {
        std::string digits = text.substr(exponent);
        // Four characters are the letter, the sign and two digits. "e+05" loses its zero, "e+10"
        // and "e+100" stay.
        if (digits.size() == 4 && digits[2] == '0') {
            digits.erase(2, 1);
        }
        tail = digits + tail;
        text.resize(exponent);
    }

    // Without a point the zeros count: "100" must not become "1".
    if (text.find('.') != text.npos) {
        text.resize(text.find_last_not_of('0') + 1);
        if (text.back() == '.') {
            text.pop_back();
        }
    }
    text += tail;
    if (fill != 0 && text.size() < length) {
        text.resize(length, fill);
    }
    return text;
}

std::string ValueText(const char* format, double value)
{
    return HasValue(FiniteOrNoValue(value)) ? Format(format, value) : "";
}

std::string NumberText(const char* format, double value)
{
    // From 1e12 on the caller's format is ignored: 1234567890123 gives "1.23457e+12".
    return TidyNumberText(std::abs(value) < 1e12 ? Format(format, value) : Format("%.6g", value));
}

std::string Trim(std::string_view text)
{
    while (!text.empty() && IsBlank(text.front())) {
        text.remove_prefix(1);
    }
    while (!text.empty() && IsBlank(text.back())) {
        text.remove_suffix(1);
    }
    return std::string(text);
}

std::string TrimBlanks(std::string_view text, bool all)
{
    if (!all) {
        // For a text of blanks only, npos + 1 wraps to 0 and the result is empty. Tabs are kept,
        // unlike in Trim.
        return std::string(text.substr(0, text.find_last_not_of(' ') + 1));
    }
    std::string kept = FirstLine(text);
    std::erase(kept, ' ');
    return kept;
}

std::string LowerCase(std::string_view text)
{
    std::string lower(text);
    for (char& c : lower) {
        // The comparison by hand does not depend on the locale and leaves the bytes of UTF-8
        // letters alone.
        if (c >= 'A' && c <= 'Z') {
            c += 'a' - 'A';
        }
    }
    return lower;
}

bool SameText(std::string_view a, std::string_view b)
{
    return a.size() == b.size() && LowerCase(a) == LowerCase(b);
}

std::string FirstLine(std::string_view text) { return std::string(text.substr(0, text.find('\n'))); }

bool LineReader::Next()
{
    // A line feed at the very end starts no further line: "a\n" has one line, while "a\n\nb" has
    // three.
    if (rest.empty()) {
        return false;
    }
    const size_t end = std::min(rest.find('\n'), rest.size());
    line = rest.substr(0, end);
    // The last line may lack a line feed; end + 1 would then lie beyond the text, which
    // remove_prefix does not allow.
    rest.remove_prefix(std::min(end + 1, rest.size()));
    while (!line.empty() && line.back() == '\r') {
        line.pop_back();
    }
    ++number;
    return true;
}

std::string PageAddress(const std::string& site, const std::string& page)
{
    const auto isName = [](char c) { return std::isalnum(static_cast<unsigned char>(c)) != 0; };
    // A slash goes in only between two letters or digits. If either side has a sign such as "/" or
    // "?" at the joint, the parts are joined as they stand.
    const bool needsSlash = !site.empty() && !page.empty() && isName(site.back()) && isName(page[0]);
    return site.empty() ? "" : site + (needsSlash ? "/" : "") + page;
}

std::string StripDollarSigns(std::string_view text)
{
    std::string plain(text);
    std::erase(plain, '$');
    return plain;
}

int CountMarkupWidth(std::string_view text)
{
    // Each "$" counts as one character and three blanks together as one: 2 signs and 7 blanks give
    // 2 + 7 / 3 = 4.
    return int(std::count(text.begin(), text.end(), '$') + std::count(text.begin(), text.end(), ' ') / 3);
}
