#pragma once

// Plots of the degraders, and the lines that tell in plots and profile files for what a degrader was designed.

#include "plotdata/plot.h"
#include "transport/degrader/customshape.h"
#include "transport/degrader/wedgeangles.h"

std::string DescribeDegrader(const Compound& material);    // "Al (1667.28 micron)", "0" without a thickness

// The header of a profile file. mode: how the profile was found, in words.
void WriteProfileHeader(CurvedProfileBase& profile, const BLOCK_Wedge_Dlg& data, const std::string& mode,
                        double angle_mrad);

Plot MakeWedgeAnglePlot(const BLOCK_Wedge_Dlg& data, const WedgeAngleScan& scan);
Plot MakeCurvedProfilePlot(const BLOCK_Wedge_Dlg& data, const CurvedProfileBase& profile, const std::string& mode);
Plot MakeCustomShapePlot(const BLOCK_Wedge_Dlg& data, const CurvedProfileBase& shape, const ShapeResults& results,
                         const std::string& mode);
