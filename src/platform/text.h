#pragma once

#include <optional>
#include <string>
#include <string_view>

// Reading numbers and words from lines of text, and writing numbers as people like them. The decimal sign is the point
// in every country.
//
// The scanners walk along one line: each takes a cursor and returns the one for the next call, null when the line is
// used up. Blanks, tabs, commas, "|" and brackets separate, several in a row count as one.
//
//     const char* next = ScanInt(Z, line.c_str());
//     next = ScanInt(N, next);
//     next = ScanDouble(mass_u, next);     // stays as it was when the line ended before

// 0 when the line ends first; NoValue for a word in place of a number.
const char* ScanInt(int& value, const char* cursor);
// NoValue in both cases.
const char* ScanDouble(double& value, const char* cursor);
// The word up to the next separator, cut to capacity - 1 characters; null, word untouched, when there is none.
const char* ScanWord(std::string& word, const char* cursor, size_t capacity = std::string::npos);
// The text between the next two double quotes; null, word untouched, when there are none.
const char* ScanQuoted(std::string& word, const char* text);

const char* SkipSeparators(const char* cursor);    // first character of the next token
const char* FindSeparator(const char* cursor);     // first separator from here
const char* FindFieldEnd(const char* text);        // first ";", line feed or end

// A number at the start of the text, whatever follows it; nothing when there is none.
std::optional<double> ReadNumber(std::string_view text);
std::optional<int> ReadInteger(std::string_view text);    // 12.9 is 12; nothing beyond the range of int

// What is wrong with a text that should be one number within these limits, "" when it is one:
// "2,5 is not a number (write 2.5)", "700 is more than 200".
std::string FindNumberFault(std::string_view text, double low, double high);

std::string Format(const char* format, ...) __attribute__((format(printf, 1, 2)));
// Adds to the text, returns the number of characters added.
int AppendFormat(std::string& text, const char* format, ...) __attribute__((format(printf, 2, 3)));

// "1.500000" is "1.5", "2.000" is "2", "1.000000e+05" is "1e+5", "12.50%" is "12.5%". With a blank as fill the text
// keeps its length, for columns.
std::string TidyNumberText(std::string text, char fill = 0);
// A value for a cell or a caption, tidied; one of more than twelve digits as a power of ten.
std::string NumberText(const char* format, double value);
std::string ValueText(const char* format, double value);    // as the format has it; "" for NoValue

std::string Trim(std::string_view text);             // without blanks, tabs and line ends on both sides
std::string TrimBlanks(std::string_view text, bool all = false);    // without trailing blanks; all: without any blank,
                                                                    // up to the first line feed
std::string LowerCase(std::string_view text);        // ASCII letters only
bool SameText(std::string_view a, std::string_view b);    // without regard to case

// Up to the first line feed: names that files keep in one line.
std::string FirstLine(std::string_view text);

// The lines of a text one after the other, without their ends.
//
//     for (LineReader lines(text); lines.Next();) Use(lines.line);
class LineReader {
public:
    explicit LineReader(std::string_view text) : rest(text) {}    // which must outlive it
    bool Next();                                                  // false behind the last line

    std::string line;
    int number = 0;           // of this line, from 1
    std::string_view rest;    // what follows it
};

// A page of a web site; "" without a site. Settings may leave out the slash between them.
std::string PageAddress(const std::string& site, const std::string& page);

// Captions with markup ($ switches sub- and superscripts).
std::string StripDollarSigns(std::string_view text);
int CountMarkupWidth(std::string_view text);         // characters that such a caption is too wide
