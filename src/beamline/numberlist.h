#pragma once

#include "platform/novalue.h"
#include "platform/text.h"

#include <cmath>
#include <sstream>

// The numbers at the start of a line, up to the first word or the end; returns how many there were.
inline int ScanNumbers(const std::string& line, double* numbers, int most)
{
    const char* cursor = line.c_str();
    int count = 0;
    while (cursor && count < most) {
        double value = NAN;
        cursor = ScanDouble(value, cursor);
        if (std::isnan(value) || !HasValue(value)) break;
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
