/*
 * Runs the setting fragment through the line and reads the beam at the target block before its
 * cuts. The constructor stores the blocks and opens the target's slits; each Transmit walks the
 * line with the wedge as it then stands and calls Measure. GetReducedDispersion works on what
 * Measure left behind, so a beam must have been measured first.
 */
#include "transport/degrader/degraderprobe.h"

#include "beamline/blocks/block_wedge.h"
#include "nucdata/momentumconversion.h"
#include "numerics/fit/fits.h"
#include "transport/transmission.h"

#include <cmath>

static BeamAtBlock::Spread SpreadOf(distribution& shape)
{
    const double sigma = shape.RecomputeSigma();
    return {shape.GetMean(), shape.GetRefinedMaxPosition(1), sigma};
}

DegraderProbe::DegraderProbe(BLOCK_Wedge& wedge, BLOCK& target)
    : wedge(wedge), target(target), slits(target.planes[wedge.plane].slits), record(SettingFragment()), energies(0, 1, -1)
{
    // The snapshots must precede the Disable below, so that they hold the slits as set. The copy
    // in the member slits was taken earlier still, in the initialiser list.
    for (BLOCK* block = Blocks().First(); block; block = block->GetNext()) line.emplace_back(*block);
    // Behind its slits the positions no longer tell the momenta as the wedge has left them.
    target.planes[wedge.plane].slits.Disable();
    leaving.block = &target;    // the walk ends there
}

std::optional<BeamAtBlock> DegraderProbe::Transmit()
{
    // A layer is asked at its entrance, so that also a detector in which the ions stop can be chosen.
    std::optional<BeamAtBlock> beam;
    const auto atLayer = [&](BLOCK& block) {
        if (&block == &target && block.IsMaterialBlock() &&
            block.planes[0].spaceFactor * block.planes[1].spaceFactor > 0)
            beam = Measure();
    };
    TransmitNucleus(record, {.keepAllRates = true, .plotSet = &leaving, .atBlock = atLayer});
    if (!target.IsMaterialBlock() && target.WasPassed()) beam = Measure();
    if (beam && !(HasValue(beam->position_mm.mean) && HasValue(beam->energy_MeVu.mean))) beam.reset();
    const distribution& positions = target.planes[wedge.plane].positionIn;
    // The block itself stands open, so its remembered limits are applied here: with slits from -5
    // to 5 a beam lying wholly between 20 and 30 counts as lost.
    if (beam && slits.IsUsed() && !(positions.IntegralFraction(slits.GetLeft(), slits.GetRight()) > 0)) beam.reset();
    return beam;
}

void DegraderProbe::OpenLaterSlits()
{
    slits.Disable();
    // Stepping before the test spares the wedge's own slits and still includes the target. A block
    // that does not end beyond the wedge keeps its slits.
    for (BLOCK* block = &wedge; block && block != &target;) {
        block = block->GetNextEnabled();
        if (block && block->GetExitPosition() > wedge.GetExitPosition()) block->planes[wedge.plane].slits.Disable();
    }
}

BeamAtBlock DegraderProbe::Measure()
{
    arriving = Blocks().Target().current;
    target.StoreCorrelationSlopes();
    slope = wedge.plane == 0 ? target.correlation.dXdP : target.correlation.dYdP;
    if (HasValue(slope)) slope = std::abs(slope);
    ConvertMomentumToEnergyDistribution(record, target.GetPrevEnabled()->momentumOut, energies);
    return {SpreadOf(target.planes[wedge.plane].positionIn), SpreadOf(energies)};
}

double DegraderProbe::GetReducedDispersion()
{
    arriving.SetArgument(e4P, true);
    const distribution2& positions = arriving[wedge.plane == 0 ? e4X : e4Y];
    const size_t count = positions.GetLastIndex() + 1;
    const FitResult fit = PolynomialFit({positions.GetValues(), count}, {positions.GetAxis(), count}, 1);
    // A failed fit or a flat line gives 0, not NoValue.
    if (fit.status < 0 || !(std::abs(fit.coef[1]) > 1e-30)) return 0;
    const BLOCK& behind = target.IsMaterialBlock() ? *target.GetPrevEnabled() : target;
    // The fitted slope is momentum per mm, so one percent of the central momentum is divided by
    // it: 10000 and a slope of 50 give 2 mm/%.
    return 0.01 * behind.CalcEnergyAfterConverted(SettingFragment()) / fit.coef[1];
}
