#pragma once

#include "nucdata/decay/isomer.h"

#include <string>
#include <vector>

// The delayed gamma rays of the calculated nuclei, as the detector at the end of the line sees them.

struct GammaLine {
    Celement nucleus;
    IsomerLevel level;
    double fragments_pps = 0;    // of the nucleus, over all its charge states and reactions, without unreacted beam

    double GetRate() const { return level.detectedFraction * fragments_pps; }    // 1/s
};

std::vector<GammaLine> ListGammaLines(const Celement* only = nullptr);    // those that are seen at all

std::string FormatGammaTable(const std::vector<GammaLine>& lines);    // the text of a ".gamma" file
