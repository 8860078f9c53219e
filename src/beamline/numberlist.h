#pragma once

#include "platform/novalue.h"
#include "platform/text.h"

#include <cmath>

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
