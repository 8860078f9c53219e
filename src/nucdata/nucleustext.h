#pragma once

#include "nucdata/element.h"

#include <cctype>

// The parts of a nucleus text such as "48Ca 20+ 19+", which ends at ';', a line end or its own end.
class NucleusText {
public:
    explicit NucleusText(std::string_view text) : rest(text.substr(0, text.find_first_of(std::string_view(";\n\0", 3))))
    {
    }

    // Steps over blanks, signs and (up to ':') digits; false at the end.
    bool SkipBelow(char limit)
    {
        while (!rest.empty() && rest[0] < limit && rest[0] > 0) rest.remove_prefix(1);
        return !rest.empty();
    }

    // Mass number (0 when there is none) and element, 0 for an unknown one.
    int TakeNucleus(int& A)
    {
        A = 0;
        if (!SkipBelow('0')) return 0;
        const bool number = AtDigit();
        A = TakeNumber();
        return (number && A == 0) || !SkipBelow(':') ? 0 : TakeSymbol(A);
    }

    int TakeNumber()    // 0 when there is none
    {
        int value = 0;
        for (; AtDigit(); rest.remove_prefix(1)) {
            if (value < 1000) value = value * 10 + (rest[0] - '0');
        }
        return value;
    }

private:
    bool AtDigit() const { return !rest.empty() && rest[0] >= '0' && rest[0] <= '9'; }

    // The element that the text goes on with, 0 for an unknown one. The elements from 119 on are a letter and a digit,
    // as a charge behind a one-letter symbol is: "12C6+" is carbon, because element 126 has no isotope of mass 12.
    int TakeSymbol(int A)
    {
        const auto at = [this](size_t i) { return i < rest.size() ? static_cast<unsigned char>(rest[i]) : ' '; };
        const char first = static_cast<char>(std::toupper(at(0)));
        const char second = static_cast<char>(std::tolower(at(1)));
        int oneLetter = 0;
        for (int Z = 1; Z <= MaxZ; ++Z) {
            const std::string_view symbol = ElementSymbol(Z);
            if (symbol[0] != first) continue;
            if (symbol[1] == second && (Z < 119 || A >= Z || (A == 0 && rest.size() == 2))) {
                rest.remove_prefix(second == ' ' ? 1 : 2);
                return Z;
            }
            if (symbol[1] == ' ') oneLetter = Z;
        }
        if (oneLetter > 0) rest.remove_prefix(1);
        return oneLetter;
    }

    std::string_view rest;
};
