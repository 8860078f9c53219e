#pragma once

#include "plotdata/plot.h"

// What a pane shows as text, in columns between tabs: its curves, cells, peaks or bins.
std::string WriteTable(const Plot& plot, int pane);

// The list of peaks found in a spectrum, the enabled ones first. It can be read again.
std::string WritePeakList(const PeakMap& map);
