/*
 * Collects the blocks of the line in beam order by following the links between enabled blocks from
 * the stripper on, and formats matrix values into text columns of fixed width.
 */
#include "studies/optics/linewalk.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_optic.h"
#include "platform/text.h"

std::vector<BLOCK*> WalkLine(WalkEnd end)
{
    std::vector<BLOCK*> blocks;
    for (BLOCK* b = &Blocks().Stripper(); b; b = b->GetNextEnabled()) {
        blocks.push_back(b);
        if (b->IsFaradayCup() && end == WalkEnd::FaradayCup) break;
    }
    return blocks;
}

std::vector<BLOCK_Optic*> WalkOpticalBlocks(WalkEnd end)
{
    std::vector<BLOCK_Optic*> blocks;
    // The cast is unchecked, so IsOptical must hold for nothing but a BLOCK_Optic.
    for (BLOCK* b : WalkLine(end))
        if (b->IsOptical()) blocks.push_back(static_cast<BLOCK_Optic*>(b));
    return blocks;
}

// Both forms are 12 characters wide: 1.5 becomes two blanks and +1.500e+00.
std::string FormatMatrixCell(double value) { return value == 0 ? "   0        " : Format("  %+-10.3e", value); }

std::string FormatMatrixRow(const MATRIX& matrix, int row)
{
    constexpr int PathLength = 4;    // nothing but itself depends on it, so this column holds 0 and 1
    std::string text;
    for (int column = 0; column < 6; ++column) {
        const double value = matrix(row, column);
        text += column != PathLength ? FormatMatrixCell(value) : value == 0 ? "  0  " : Format("  %.1f", value);
    }
    return text;
}
