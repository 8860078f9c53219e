#pragma once

#include "platform/halfnumber.h"
#include "platform/novalue.h"
#include "platform/text.h"

#include <cmath>
#include <sstream>

// The numbers at the start of a line, up to the end or the first word that is none, as "1.2D-03"; returns how many.
inline int ScanNumbers(const std::string& line, double* numbers, int most)
{
    const char* cursor = line.c_str();
    int count = 0;
    while (cursor && count < most) {
        double value = NAN;
        std::string word;
        ScanWord(word, cursor);
        cursor = ScanDouble(value, cursor);
        if (std::isnan(value) || !HasValue(value) || !FindHalfNumber(word, 1).empty()) break;
        numbers[count++] = value;
    }
    return count;
}

// A table in the folder "calibrations", read line by line.
class NumberFile {
public:
    bool Open(const std::string& name);
    // The numbers of the next line, what follows them is a comment; -1 at the end of the file.
    int Next(double* numbers, int most);
    int CountWords() const;    // of that line, numbers or not
    std::string Complain(const std::string& what) const;    // with the file and the line

private:
    std::istringstream in;
    std::string fileName, line;
    int lineNumber = 0;
};
