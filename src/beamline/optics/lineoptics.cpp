/*
 * Keeps the state of the optics that the program shares, and walks the chain of blocks to bring it
 * up to date. RecalculateOptics renews the maps from the start of the line on, each block's
 * cumulative map after those upstream of it, and stores the last one as the map of the line. The
 * other functions walk the same chain to convert units, find the highest order, look up a map or
 * check the drifts.
 */
#include "beamline/optics/lineoptics.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/blocks/block_drift.h"
#include "beamline/blocks/block_gfs.h"
#include "nucdata/reglage.h"

#include <algorithm>

BEAM& BeamEmittance()
{
    // Built at the first call and shared by reference, so a change made by one caller is seen by
    // the next. The order is x, a, y, b, l, d.
    static BEAM beam(1, 5, 1, 5, 0, 0.1);
    return beam;
}

BEAM& BeamAxisOffset()
{
    static BEAM offset;
    return offset;
}

BEAM& OptBeam()
{
    static BEAM beam(1, 5, 1, 5, 0, 1);
    return beam;
}

LineOptics& Optics()
{
    static LineOptics optics;
    return optics;
}

void RecalculateOptics()
{
    // Shared with other callers through Optics(); the flag outdated is cleared only at the end,
    // when the maps are done.
    LineOptics& line = Optics();
    ++line.recalculations;
    line.matrix = OPTICAL_MATRIX();    // of a line without optics
    for (BLOCK* b = Blocks().First()->GetNextEnabled(); b && !b->IsFaradayCup(); b = b->GetNextEnabled()) {
        if (!b->IsOptical()) continue;
        auto* optic = static_cast<BLOCK_Optic*>(b);
        // Units, mean charge and the block's own map come before UpdateCumulative, which builds on
        // them.
        optic->SetMatrixUnits(OpticsUnits::Mm);
        if (b->IsGasFilledSeparator()) static_cast<BLOCK_GFS*>(b)->UpdateMeanCharge(SettingFragment(), true);
        if (b->GetKind() == BlockKind::Solenoid || b->GetKind() == BlockKind::Drift) optic->UpdateMatrix();
        optic->UpdateCumulative();
        line.matrix = optic->cumulative;
    }
    line.outdated = false;
}

void UpdateTunedCumulatives(BLOCK* block)
{
    // Passive blocks too: they hand the map on to the next tuned one.
    for (BLOCK* b = block; b; b = b->GetNextEnabled())
        if (b->IsOptical()) static_cast<BLOCK_Optic*>(b)->UpdateCumulative();
}

void ConvertBlockUnits(OpticsUnits units)
{
    // Disabled blocks are converted too, unlike in the other walks here.
    for (BLOCK* b = Blocks().Stripper().GetNext(); b; b = b->GetNext())
        if (b->IsOptical()) static_cast<BLOCK_Optic*>(b)->SetMatrixUnits(units);
}

int GetMaxOpticsOrder()
{
    // A line without optics counts as first order.
    int order = 1;
    for (BLOCK* b = Blocks().Stripper().GetNextEnabled(); b; b = b->GetNextEnabled())
        if (b->IsOptical()) order = std::max(order, static_cast<BLOCK_Optic*>(b)->GetOpticsOrder());
    return order;
}

OPTICAL_MATRIX GetCumulativeMatrix(const BLOCK* block)
{
    const BLOCK_Optic* optic = FindOpticalUpstream(block);
    return optic ? optic->cumulative : OPTICAL_MATRIX();
}

// ---- effective lengths

const char* const DriftCheckTexts[6] = {"good",
                                        "The effective block length is negative!",
                                        "No preceding drift block!",
                                        "The Preceding drift block is not \"standard\" drift type!",
                                        "No following drift block!",
                                        "The Following drift block is not \"standard\" drift type!"};

// Stops at the first drift that fails and returns it with an index into DriftCheckTexts; the
// drifts behind it keep their former lengths. No drift and code 0 mean that all passed.
DriftCheck UpdateDriftLengths()
{
    // 0 for a standard drift, 1 for another block, 2 for another drift
    const auto missing = [](BLOCK* neighbour) {
        // The end of the line counts as a missing drift.
        if (!neighbour || neighbour->GetKind() != BlockKind::Drift) return 1;
        return static_cast<BLOCK_Drift*>(neighbour)->IsStandardDrift() ? 0 : 2;
    };
    for (BLOCK* b = Blocks().First()->GetNextEnabled(); b; b = b->GetNextEnabled()) {
        if (b->GetKind() != BlockKind::Drift) continue;
        auto* drift = static_cast<BLOCK_Drift*>(b);
        drift->UpdateLengthFromType();
        if (drift->effectiveLength_m < 0) return {drift, 1};
        // Only from the mode Multipole on, and only if the field is longer or shorter than the
        // block, do the neighbours matter.
        if (drift->GetMode() < DriftMode::Multipole || drift->effectiveLength_m == drift->GetLength()) continue;
        if (const int before = missing(b->GetPrevEnabled())) return {drift, 1 + before};
        // 3 + 1 = 4 when no drift follows, 3 + 2 = 5 when it is not a standard one; in front of
        // the block the same answers give 2 and 3.
        if (const int behind = missing(b->GetNextEnabled())) return {drift, 3 + behind};
    }
    return {};
}
