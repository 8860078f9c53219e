#include "studies/scans/lossfactors.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_optic.h"
#include "transport/calculatednucleus.h"

LossFactors MultiplyLossFactors(const Ccalc& record, const BLOCK* first, const BLOCK* last)
{
    LossFactors product;
    for (const BLOCK* b = first; b; b = b == last ? nullptr : b->GetNextEnabled()) {
        const auto multiply = [&](double& factor, int column) {
            if (column < b->columnCount) factor *= record.GetOfBlock(*b, column);
        };
        multiply(product.total, BlockColTransmission);
        multiply(product.xSpace, BlockColXSpace);
        multiply(product.ySpace, BlockColYSpace);
        multiply(product.xAngle, BlockColXAngle);
        multiply(product.yAngle, BlockColYAngle);
        if (!b->IsMaterialBlock() && !b->IsGasFilledSeparator()) continue;
        multiply(product.unreacted, BlockColUnreacted);
        multiply(product.chargeState, BlockColChargeRatio);
        multiply(product.unstopped, BlockColUnstopped);
        if (b->GetKind() == BlockKind::Target) multiply(product.secondaryReactions, BlockColSecondaryReactions);
    }
    return product;
}

double GetUnstoppedBehindStripper(const Ccalc& record)
{
    return MultiplyLossFactors(record, &Blocks().Target(), &Blocks().Stripper()).unstopped;
}

BLOCK* FindLastTunedInUse()
{
    const BLOCK* const cup = FindFirstFaradayCup();
    return cup ? FindTunedUpstream(cup) : FindLastTuned();
}

BLOCK* FindLastOpticalInUse()
{
    const BLOCK* const cup = FindFirstFaradayCup();
    return cup ? FindOpticalUpstream(cup) : FindLastOptical();
}

std::string TellMissingIons(const BLOCK& stopper)
{
    const bool complete = LaterOfTwoBlocks(&stopper, FindLastOpticalInUse()) == &stopper;
    return complete ? "" : "Optics follow: nuclei that all stop here are missing";
}
