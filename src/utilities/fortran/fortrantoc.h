#pragma once

#include <string>

// Turns FORTRAN 77 sources, as many codes of our field still are, into C99 that a person finishes: formulas, branches,
// loops, functions and their arguments are translated; files, formats, common blocks and texts stay as comments marked
// "by hand".
struct TranslatedProgram {
    std::string text;
    int byHand = 0;    // statements that are left to the reader
};
TranslatedProgram FortranToC(const std::string& source);
