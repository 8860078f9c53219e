/*
 * Works out what share of the ions passes blocks made of matter, by multiplying loss factors onto
 * the result of the base class. Each level passes its own factors to MultiplyFactors together with
 * a column number and the optional output row. The factors stay in the block between calls, so
 * ResetTransmission has to set them back to 1 at each level, base class first. The Faraday cup
 * writes its two columns itself.
 */
#include "beamline/blocks/block_compound.h"

#include <algorithm>

BLOCK_Compound::BLOCK_Compound(BlockKind kind, int Z) : BLOCK(kind, BlockCategory::Material), material(Z, 0)
{
    SetSlitsInUse(false, false);
    slitShape = 1;
}

double BLOCK_Compound::GetThicknessAt(double, double) const { return material.GetEntry3(); }

double BLOCK_Compound::GetTransmission(double* row) const
{
    return MultiplyFactors(BLOCK::GetTransmission(row), {unreactedFactor, chargeFactor, unstoppedFactor}, 5, row);
}

void BLOCK_Compound::ResetTransmission()
{
    BLOCK::ResetTransmission();
    unreactedFactor = chargeFactor = unstoppedFactor = 1;
}

BLOCK_Cible::BLOCK_Cible() : BLOCK_Compound_CS(BlockKind::Target, 4)
{
    material.SetResolutionCoef0(0.001);
    SetProductionTarget(true);
}

// A factor of 0 or below is stored as 1e-99, so the product stays positive.
void BLOCK_Cible::SetReactionFactor(double factor) { reactionFactor = std::max(factor, 1e-99); }

double BLOCK_Cible::GetTransmission(double* row) const
{
    return MultiplyFactors(BLOCK_Compound_CS::GetTransmission(row), {reactionFactor}, 8, row);
}

void BLOCK_Cible::ResetTransmission()
{
    BLOCK_Compound_CS::ResetTransmission();
    ResetDistributions();
    reactionFactor = 1;
}

void BLOCK_Cible::ResetDistributions()
{
    for (BLOCK_Cible_Component& plane : components) {
        const double position = plane.meanPosition_mm, angle = plane.meanAngle_mrad;
        // The assignment also restores both distributions to their defaults; only the mean
        // position and angle are carried across it.
        plane = {};
        plane.meanPosition_mm = position;
        plane.meanAngle_mrad = angle;
    }
    current.Reset();
    entry.Reset();
    BLOCK_Compound_CS::ResetDistributions();
}

BLOCK_Stripper::BLOCK_Stripper() : BLOCK_Compound_CS(BlockKind::Stripper, 4)
{
    material.SetResolutionCoef0(0.001);
    SetProductionTarget(true);
}

// 1e10 micron are 10 km of the material with Z = 74.
BLOCK_FC::BLOCK_FC() : BLOCK_M(BlockKind::FaradayCup, 74) { material.SetThickness(1e10, ThicknessUnit::Micron); }

double BLOCK_FC::GetTransmission(double* row) const
{
    // A cup has only two columns: its transmission and the one through the horizontal slits.
    const double transmission = BLOCK_M::GetTransmission();
    if (row && firstColumn >= 0) {
        row[firstColumn] = transmission;
        row[firstColumn + 1] = planes[0].spaceFactor;
    }
    return transmission;
}
