#pragma once

#include "reactions/crosssectionchart.h"
#include "ui/commands.h"

// Opens a chart of the cross sections in a file or, with the mode WithExcitation, of its mean excitation energies.
// Without a path: of the user's list in memory. A ".csev" file is read as an initial set, whatever the mechanism.
void PlotCSFile(Host host, const std::string& path, CSfileMode mode = CSfileMode::CrossSections,
                ProjectileMark mark = ProjectileMark::Off);

// An initial set under any name.
void PlotInitialSet(Host host, const std::string& path, CSfileMode mode, ProjectileMark mark);
