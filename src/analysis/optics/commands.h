#pragma once

#include "ui/commands.h"

#include <string>

// Plots and listings of the optics along the line, the updates of its maps, and its fit.
void BindLineOpticsCommands(Host host, std::function<std::string()> documentName);

void CmMatrixElementsPlot(Host host);
