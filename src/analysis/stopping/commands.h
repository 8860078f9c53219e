#pragma once

#include "ui/commands.h"

#include <string>

// Where the fragments stop, which charges they carry behind a material, and the gamma rays of their isomers.
// prepareNuclei calculates what is to be plotted and returns how many results that are; below 1: nothing.
void BindStoppingPlots(Host host, std::function<int(bool allIsotopes)> prepareNuclei,
                       std::function<std::string()> documentName);
