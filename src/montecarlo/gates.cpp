#include "montecarlo/gates.h"

#include "beamline/block.h"
#include "beamline/blocks/block_compound.h"
#include "montecarlo/quantities.h"

#include <algorithm>

static BLOCK* StripperBlock() { return &Blocks().Stripper(); }

TransPlot_component::TransPlot_component(int quantity)
    : TransPlot_component(quantity, StripperBlock(), StripperBlock(), StripperBlock())
{
}

void TransPlot_component::ResolveBlocks()
{
    const std::pair<BLOCK*&, const std::string&> references[] = {
        {block, blockLabel}, {start, startLabel}, {stop, stopLabel}};
    for (auto [reference, label] : references) {
        reference = StripperBlock();
        for (BLOCK* b = StripperBlock(); b != nullptr; b = b->GetNextNonFit()) {
            if (b->GetShortLabel() == label) {
                reference = b;
                break;
            }
        }
    }
}

int o_gate::Validate(bool check)
{
    if (!check) return logic;
    if (component.quantity < 0 || component.quantity >= RayQuantity::Count) component.quantity = 0;
    const bool needsTwo = RayQuantity::NeedsTwoBlocks(component.quantity);

    // A gate whose own block is gone would test something else, so it is switched off.
    const auto repair = [&](BLOCK*& reference, bool isNeeded, bool isGone) {
        if (!isGone) return;
        reference = StripperBlock();
        if (isNeeded) logic = Off;
    };
    repair(component.block, !needsTwo, component.block == nullptr);
    repair(component.start, needsTwo, component.start == nullptr);
    repair(component.stop, needsTwo, component.stop == nullptr);
    if (logic == Off) return logic;
    const BLOCK* const end = ListRayBlocks().back();    // rays reach the first Faraday cup too
    const auto isGone = [&](const BLOCK* block) { return block != end && !IsInBlockList(block, true); };
    repair(component.block, !needsTwo, isGone(component.block));
    repair(component.start, needsTwo, isGone(component.start));
    repair(component.stop, needsTwo, isGone(component.stop));
    return logic;
}

std::array<o_gate, GateCount>& MonteCarloGates()
{
    static std::array<o_gate, GateCount> gates;
    return gates;
}

void ReleaseGatesOfDeletedBlocks()
{
    for (o_gate& gate : MonteCarloGates()) {
        for (BLOCK** block : {&gate.component.block, &gate.component.start, &gate.component.stop})
            if (!IsInBlockList(*block)) *block = nullptr;
        gate.Validate(true);
    }
}

void SetOutputMode(s_RayFileData& settings, int mode)
{
    if (mode >= 0) settings.outputMode = mode;
    if (settings.outputMode == 0) return;
    settings.locationCount = 1;
    settings.spatialUnit = 0;
    settings.eventNumber = 0;
    settings.writeAllRays = 0;
    settings.fieldCount = 15;
    constexpr int fields[15] = {25, 26, 27, 0, 32, 1, 32, 2, 32, 3, 32, 7, 32, 13, 32};
    std::copy(std::begin(fields), std::end(fields), settings.fieldIds);
}
