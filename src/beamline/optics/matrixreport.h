#pragma once

// Maps as lines of text in the manner of TRANSPORT. The rows are X, T, Y, F, L, D; a line " " is an empty one.

#include "beamline/optics/blockmap.h"

#include <string>
#include <vector>

class BLOCK_Fit;

using ReportLines = std::vector<std::string>;

// The pieces of all such reports, with their headings "* TRANSFORM 1 *" and "* TRANSFORM 2 *", in the units they have.
// shortOnes: 1 is written as 0 is, without digits. note: a line under the heading.
void AddFirstOrderLines(ReportLines& lines, const MATRIX& first, bool shortOnes = false, const char* note = nullptr);
void AddSecondOrderLines(ReportLines& lines, const SecondOrderMap& second);
std::string ReportSeparator();
std::string ReportHeading(const char* order);
std::string ReportUnitLine(OpticsUnits units);
std::string ReportCells(const MATRIX& matrix, int row, int count, bool shortOnes = false);

struct MapReport {
    std::string title;
    ReportLines lines;
};

enum class MapFamily { Local, Global };    // of the block alone, with its higher orders; of the line up to its exit
MapReport MakeBlockMapReport(const std::string& name, MapFamily family, BlockMap map, OpticsUnits units);

// The global map at a constraint of the optics fit.
MapReport MakeGlobalMapReport(const std::string& name, BlockMap map, OpticsUnits units);
// What each of its elements adds to the size of the beam, and how the largest of second order compare with the first.
MapReport MakeAberrationReport(const std::string& name, BlockMap map, BEAM beam, OpticsUnits units);

std::string MakeConstraintCard(const BLOCK_Fit& constraint);    // "10.0   -1.  2.   0   0.001   "FIT1""
