#pragma once

#include <string>
#include <vector>

// What plots and listings of the optics share: the way along the line, and text in columns.

class BLOCK;
class BLOCK_Optic;
class MATRIX;

enum class WalkEnd { FaradayCup, LastBlock };    // the first cup is included

std::vector<BLOCK*> WalkLine(WalkEnd end);                 // the stripper and the enabled blocks behind it
std::vector<BLOCK_Optic*> WalkOpticalBlocks(WalkEnd end);

std::string FormatMatrixCell(double value);
std::string FormatMatrixRow(const MATRIX& matrix, int row);
