#include "beamline/optics/blockmap.h"

#include "beamline/blocks/block_drift.h"
#include "beamline/optics/singular.h"

#include <cmath>

BlockMap::BlockMap(const BLOCK_Optic& block)
    : first(block.matrix), second(block.second), higher(block.higherOrders), hasSecond(block.HasSecondOrder()),
      hasHigher(block.HasHighOrder())
{
}

void BlockMap::PutInto(BLOCK_Optic& block) const
{
    block.matrix = first;
    block.second = second;
    block.higherOrders = higher;
    block.SetSecondOrder(hasSecond);
    block.SetHighOrder(hasHigher);
    block.SetMatrixUnits(OpticsUnits::Mm);
}

void BlockMap::SetUnits(OpticsUnits units)
{
    first.SetUnits(units);
    second.SetUnits(units);
    for (HighOrderElement& term : higher) term.SetUnits(units);
}

void BlockMap::ClearHigherOrders()
{
    second.Clear(first.GetUnitsFlag());
    higher.clear();
    hasSecond = hasHigher = false;
}

BlockMap BlockMap::Behind(const BlockMap& before) const
{
    BlockMap earlier = before, later = *this, both;
    earlier.SetUnits(OpticsUnits::Mm);
    later.SetUnits(OpticsUnits::Mm);
    ComposeSecondOrder(later.first, later.second, earlier.first, earlier.second, both.first, both.second);
    both.hasSecond = hasSecond || before.hasSecond;
    return both;
}

BlockMap GetMapBefore(const BLOCK& block)
{
    BlockMap line;
    for (const BLOCK* b = Blocks().First(); b && b != &block; b = b->GetNext())
        if (b->IsEnabled() && b->IsOptical()) line = BlockMap(static_cast<const BLOCK_Optic&>(*b)).Behind(line);
    return line;
}

BlockMap GetMapAfter(const BLOCK& block)
{
    BlockMap line;
    for (const BLOCK* b = block.GetNextEnabled(); b && !b->IsFaradayCup(); b = b->GetNextEnabled())
        if (b->IsOptical()) line = BlockMap(static_cast<const BLOCK_Optic&>(*b)).Behind(line);
    return line;
}

bool IsLineSingularBefore(const BLOCK& block)
{
    for (const BLOCK_Optic* b = FindOpticalUpstream(block.GetPrevEnabled()); b;
         b = FindOpticalUpstream(b->GetPrevEnabled())) {
        // Blocks keep 1e-10 in place of a magnification of 0.
        OPTICAL_MATRIX own = b->matrix;
        for (int i = 0; i < 4; ++i)
            if (std::abs(own(i, i)) <= 1e-10) own(i, i) = 0;
        if (IsSingular(own)) return true;
    }
    return IsSingular(GetMapBefore(block).first);
}

bool IsMapCalculated(const BLOCK_Optic& block)
{
    if (block.GetKind() != BlockKind::Drift) return block.GetKind() == BlockKind::Solenoid;
    const DriftMode mode = static_cast<const BLOCK_Drift&>(block).GetMode();
    return mode == DriftMode::Standard || (mode >= DriftMode::Multipole && block.automatic == AutoUpdate::KeepField);
}

OPTICAL_MATRIX DeriveLocalMatrix(const OPTICAL_MATRIX& global, const OPTICAL_MATRIX& before)
{
    const MATRIX inverse = before.Inverse();
    OPTICAL_MATRIX local = global.Multiply(inverse);
    for (int i = 0; i < 6; ++i)
        for (int j = 0; j < 6; ++j) {
            double terms = 0;
            for (int k = 0; k < 6; ++k) terms += std::abs(global(i, k) * inverse(k, j));
            if (std::abs(local(i, j)) < 1e-14 * terms) local(i, j) = 0;
        }
    return local;
}
