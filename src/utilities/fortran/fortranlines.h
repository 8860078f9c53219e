#pragma once

#include <string>
#include <vector>

// What stands on the lines of a FORTRAN source, and how its texts divide.

namespace Fortran {

struct Statement {
    int label = 0;
    std::string text;    // lower case, without blanks except in quotes
    std::string original;
    bool comment = false;
};

// In fixed form the columns 1 to 5 are the label, 6 a mark of continuation, 7 to 72 the statement. Sources in free form
// are told by what stands in their first columns.
std::vector<Statement> ReadStatements(const std::string& source);

size_t FindClosing(const std::string& text, size_t open);    // of a bracket; npos for none
std::vector<std::string> SplitOutside(const std::string& text, char separator);    // of brackets and quotes

inline bool IsDigit(char c) { return c >= '0' && c <= '9'; }
inline bool IsLetter(char c) { return c >= 'a' && c <= 'z'; }
inline bool IsNameLetter(char c) { return IsDigit(c) || IsLetter(c) || c == '_'; }
bool IsNumber(const std::string& text);    // a whole one
std::string LeadingName(const std::string& text);
std::vector<std::string> ListNames(const std::string& formula);

}  // namespace Fortran
