#include "beamline/travellingion.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_gfs.h"
#include "nucdata/matter/chargestates.h"
#include "nucdata/proj.h"
#include "platform/options.h"

#include <algorithm>

bool GivesNewCharge(const BLOCK& block)
{
    const Compound* const layer = LayerOf(block);
    return layer && layer->GetEntry3() > 0 &&
           (!block.IsMaterialBlock() || static_cast<const BLOCK_Compound&>(block).GetUseForChargeStates());
}

namespace {

// From here back towards the target. Optics act on the ions inside, matter has an entrance and an exit.
const BLOCK* StartSearch(const BLOCK& block, Side side)
{
    return block.IsOptical() || side == Side::Behind ? &block : block.GetPrevEnabled();
}

// The matter whose mean charge the ions have, null where they have the charge of their section.
const BLOCK* FindSourceOfMean(const BLOCK& block, Side side)
{
    if (Options().chargeStatesOn) return block.IsGasFilledSeparator() && GivesNewCharge(block) ? &block : nullptr;
    const BLOCK* last = nullptr;
    for (const BLOCK* b = StartSearch(block, side); b; b = b->GetPrevEnabled()) {
        if (!GivesNewCharge(*b)) continue;
        if (!last) last = b;
        if (b->IsGasFilledSeparator()) return last;
    }
    return nullptr;
}

// Matter behind a tuned block makes the charge that the next one selects.
int FindSection(const BLOCK& block, Side side)
{
    int matter = 0;
    for (const BLOCK* b = StartSearch(block, side); b; b = b->GetPrevEnabled()) {
        if (b->IsTuned()) {
            const int section = std::max(static_cast<const BLOCK_Optic*>(b)->GetChargeSection(), 0);
            return std::min(section + matter, std::max(Options().chargeSectionCount - 1, 0));
        }
        if (GivesNewCharge(*b)) matter = 1;
    }
    return 0;
}

TravellingIon WithSectionCharge(const BLOCK& block, const Creglage& ion, Side side)
{
    if (Options().chargeStatesOn) return {ion, double(ion.GetCharge(FindSection(block, side)))};
    if (Options().mechanism == Mechanism::Isol) return {ion, double(std::clamp(Projectile().GetQ(), 1, ion.GetZ()))};
    return {ion, double(ion.GetZ())};
}

TravellingIon WithMeanCharge(const BLOCK& source, const Creglage& ion, double energy_MeVu)
{
    double width;
    return {ion, CalcMeanChargeAndWidth(ion, energy_MeVu, *LayerOf(source), width, true)};
}

}  // namespace

bool HasMeanCharge(const BLOCK& block, Side side) { return FindSourceOfMean(block, side) != nullptr; }

TravellingIon IonInBlock(const BLOCK& block, const Creglage& ion, double afterTarget_MeVu, Side side)
{
    const BLOCK* const source = FindSourceOfMean(block, side);
    if (!source) return WithSectionCharge(block, ion, side);
    return WithMeanCharge(*source, ion,
                          source->IsGasFilledSeparator()
                              ? static_cast<const BLOCK_GFS*>(source)->CalcEnergyAfterGas(ion, afterTarget_MeVu)
                              : source->CalcEnergyAfter(ion, afterTarget_MeVu));
}

TravellingIon IonInBlockAt(const BLOCK& block, const Creglage& ion, double energy_MeVu, Side side)
{
    const BLOCK* const source = FindSourceOfMean(block, side);
    return source ? WithMeanCharge(*source, ion, energy_MeVu) : WithSectionCharge(block, ion, side);
}
