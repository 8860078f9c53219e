/*
 * Translates between the block labels in the plot options and the blocks themselves, so that the
 * options can follow a change of the line. The yield gate is named by "A" and its place, from 0,
 * in the list of active blocks behind the stripper.
 */
#include "beamline/plotblocks.h"

#include "beamline/blocks/block_compound.h"
#include "platform/text.h"

#include <algorithm>

static BLOCK* FindYieldGate()
{
    const std::string& label = Settings().plots.yieldGate;
    if (!LowerCase(label).starts_with('a')) return nullptr;
    const std::vector<BLOCK*> list = ListYieldGateBlocks();
    // "A2" is the third block of the list; a label without a readable number means the first.
    const size_t place = ReadInteger(label.substr(1)).value_or(0);
    return place < list.size() ? list[place] : nullptr;
}

PlotBlocksFollow::PlotBlocksFollow() : yieldGate(FindYieldGate())
{
    for (size_t i = 0; i < blocks.size(); ++i) blocks[i] = FindBlockByLabel(Settings().plots.*PlotBlockLabels[i]);
}

PlotBlocksFollow::~PlotBlocksFollow()
{
    PlotBlocks& names = Settings().plots;
    for (size_t i = 0; i < blocks.size(); ++i) {
        if (!blocks[i]) continue;
        // Compares addresses and does not look into the remembered block, which may no longer
        // exist.
        const BLOCK* b = Blocks().First();
        while (b && b != blocks[i]) b = b->GetNext();    // it may have been deleted
        names.*PlotBlockLabels[i] = b ? b->GetShortLabel() : "??";
    }
    if (!yieldGate) return;
    const std::vector<BLOCK*> list = ListYieldGateBlocks();
    const auto place = std::ranges::find(list, yieldGate);
    if (place != list.end()) names.yieldGate = "A" + std::to_string(place - list.begin());
    else names.useYieldGate = 0;
}

std::vector<BLOCK*> ListYieldGateBlocks()
{
    std::vector<BLOCK*> list;
    for (BLOCK* b = Blocks().Stripper().GetNextActive(); b; b = b->GetNextActive()) list.push_back(b);
    return list;
}

BLOCK* GetYieldGateBlock(const BLOCK* block)
{
    BLOCK* const gate = Settings().plots.useYieldGate && block ? FindYieldGate() : nullptr;
    // A gate at the block itself is refused too.
    return gate && LaterOfTwoBlocks(block, gate) != block ? gate : nullptr;
}
