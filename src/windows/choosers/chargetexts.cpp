#include "windows/choosers/chargetexts.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_optic.h"
#include "nucdata/reglage.h"

std::string DescribeCharges(const Creglage& fragment)
{
    std::string text;
    for (int section = 0; section < fragment.GetNumChargeStates() && text.size() <= 190; ++section)
        text += std::to_string(fragment.GetCharge(section)) + "+ ";
    return text;
}

std::vector<std::string> ListBlockCharges(const Creglage& fragment)
{
    std::vector<std::string> lines;
    for (const BLOCK* b = Blocks().Stripper().GetNextEnabled(); b; b = b->GetNextEnabled()) {
        if (!b->IsTuned()) continue;
        const int section = static_cast<const BLOCK_Optic*>(b)->GetChargeSection();
        lines.push_back(std::to_string(fragment.GetCharge(section)) + "+   " + b->GetName());
    }
    if (lines.empty()) lines = {"No charge states"};
    return lines;
}
