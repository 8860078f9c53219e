/*
 * Follows the active blocks from a given one until the first Faraday cup has been added, and
 * filters this list for the blocks that are materials.
 */
#include "beamline/reachedblocks.h"

#include "beamline/block.h"

std::vector<BLOCK*> ListReachedBlocks(BLOCK* first)
{
    std::vector<BLOCK*> blocks;
    for (BLOCK* block = first; block; block = block->IsFaradayCup() ? nullptr : block->GetNextActive())
        blocks.push_back(block);
    return blocks;
}

std::vector<BLOCK*> ListReachedMaterials(BLOCK* first)
{
    std::vector<BLOCK*> blocks = ListReachedBlocks(first);
    std::erase_if(blocks, [](const BLOCK* block) { return !block->IsMaterialBlock(); });
    return blocks;
}
