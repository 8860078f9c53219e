#include "montecarlo/line/opening.h"

#include "beamline/blocks/block_optic.h"

void Opening::Limit(int plane, double low, double high)
{
    centre[plane] = (low + high) / 2;
    half[plane] = (high - low) / 2;
    cuts = true;
}

void Opening::MakeRound(double smallest)
{
    round = std::isfinite(half[0]) && std::isfinite(half[1]);
    if (round && (half[0] < smallest || half[1] < smallest)) half[0] = -1;    // closed
}

Opening Opening::OfSlits(const BLOCK& block)
{
    Opening opening;
    for (int plane = 0; plane < 2; ++plane)
        if (const SlitLimits& slits = block.planes[plane].slits; slits.IsUsed())
            opening.Limit(plane, slits.GetLeft(), slits.GetRight());
    if (block.slitShape == 1) opening.MakeRound(1e-5);
    return opening;
}

Opening Opening::OfAperture(const BLOCK& block)
{
    Opening opening;
    for (int plane = 0; plane < 2 && block.IsOptical(); ++plane)
        if (const SlitLimits& slits = block.planes[plane].slits; slits.IsApertureUsed())
            opening.Limit(plane, slits.GetLeftBound(), slits.GetRightBound());
    if (block.apertureShape == 1) opening.MakeRound(1e-5);
    return opening;
}

Opening Opening::OfAcceptance(const BLOCK_Optic& block)
{
    Opening opening;
    for (int plane = 0; plane < 2; ++plane)
        if (const BLOCK_Component& here = block.planes[plane]; here.useAngularAcceptance)
            opening.Limit(plane, -here.angularAcceptance_mrad, here.angularAcceptance_mrad);
    if (block.acceptanceShape == 1) opening.MakeRound(1e-20);
    return opening;
}
