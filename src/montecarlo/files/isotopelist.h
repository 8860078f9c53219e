#pragma once

#include "transport/calculatednucleus.h"

#include <optional>
#include <string>
#include <vector>

// Lists of the nuclei that a Monte Carlo run is to make in the target (".listiso"), one to a line:
//
//     Z  N  R<reaction>  <the charge in each section of the line>

struct IsotopeList {
    std::vector<Ccalc> nuclei;

    int total = 0, good = 0, bad = 0;    // lines
    int trouble = 0;                     // with too few charges, or impossible ones: bare from there on
    int perReaction[9] = {};
    bool lacksReactionLetter = false;

    std::string GetWarning() const;      // "" for none
    std::vector<std::string> MakeReport(const std::string& fileName) const;
};

std::optional<IsotopeList> ReadMCIsotopeList(const std::string& path);    // nothing: the file cannot be opened
bool WriteMCIsotopeList(const std::string& path, const std::vector<Ccalc>& nuclei);
