#include "transport/yieldgate.h"

#include "beamline/blocks/block_compound.h"
#include "platform/options.h"
#include "platform/text.h"

std::vector<BLOCK*> ListYieldGateBlocks()
{
    std::vector<BLOCK*> list;
    for (BLOCK* b = Blocks().Stripper().GetNextActive(); b; b = b->GetNextActive()) list.push_back(b);
    return list;
}

BLOCK* GetYieldGateBlock(const BLOCK* block)
{
    const PlotSettings& plots = Settings().plots;
    if (!plots.useYieldGate || !block || !LowerCase(plots.yieldGate).starts_with('a')) return nullptr;
    const std::vector<BLOCK*> list = ListYieldGateBlocks();
    const size_t place = ReadInteger(plots.yieldGate.substr(1)).value_or(0);
    return place < list.size() && LaterOfTwoBlocks(block, list[place]) != block ? list[place] : nullptr;
}
