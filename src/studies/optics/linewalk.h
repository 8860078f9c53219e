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

// The text begins at this column, counted in characters from 0. What stood there and behind it goes.
void PutAtColumn(std::string& line, int column, const std::string& text);

std::string FormatMatrixCell(double value);
std::string FormatMatrixRow(const MATRIX& matrix, int row);
