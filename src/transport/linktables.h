#pragma once

#include <optional>
#include <string>

#include "plotdata/plot.h"
#include "transport/productiontarget.h"

struct RunMonitor;

// Which parents make which daughters in a material down the line: tables with tabs between their columns.

// The ion that stands for a nucleus as a parent: one of the main mechanism if there is one. Null when it has no links.
const P2calc* FindParentIon(const D2calcArray& products, const Celement& nucleus);

std::string MakeParentLinkTable(const D2calcArray& products, const P2calc& parent);
std::string MakeDaughterLinkTable(D2calc& daughter);
std::string MakeAllLinkTable(const D2calcArray& products, RunMonitor& monitor);

// Energy against position behind the material; only the method "Dispersion" has it.
std::optional<Plot> MakeDaughterMatrixPlot(D2calc& daughter, const std::string& targetName);
