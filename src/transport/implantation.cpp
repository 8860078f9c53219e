#include "transport/implantation.h"

#include "beamline/blocks/block_compound.h"
#include "beamline/lastchoice.h"
#include "nucdata/kinematics.h"
#include "nucdata/matter/range.h"
#include "numerics/numericutilities.h"
#include "transport/registry.h"
#include "transport/transmission.h"

#include <algorithm>
#include <cmath>
#include <numbers>

StragglingMethod& StragglingImplementation()
{
    struct Chosen { StragglingMethod method = StragglingMethod::SumOfGaussians; };
    static LastChoice<Chosen> chosen;
    return chosen->method;
}

// The spectrum is cut into thin slices. Each keeps its ions, wherever its range takes them. Between the points the ions for
// each step of range are interpolated: where some have stopped before they stay level, while those for each step of momentum
// rise steeply from 0.
ImplantationDepths::ImplantationDepths(const Celement& ion, const distribution& momentum_MeVc, const Compound& layer,
                                       StragglingMethod method)
{
    if (!(layer.GetEntry3() > 0)) return;
    const double perMgCm2 = layer.GetThickness() / layer.GetEntry3(), mass_u = ion.GetIonMassAtOwnQ();
    const IonRange table = SelectRangeTable(ion, layer);
    const auto energy = [&](double momentum) { return EnergyFromMomentumMass(mass_u, momentum); };
    const int count = std::max(2 * momentum_MeVc.GetLastIndex(), 128);
    const double low = std::max(momentum_MeVc.GetLowEdge(), 0.0), step = (momentum_MeVc.GetHighEdge() - low) / count;
    const double middleEnergy = energy(low + step * count / 2);

    distribution perRange = momentum_MeVc;
    const double width = perRange.GetBinWidth();
    for (int i = 0; i <= perRange.GetLastIndex(); ++i) {
        const double p = perRange.GetBinX(i), beside = 1e-3 * p;
        const double slope = (table.GetRange(energy(p + beside)) - table.GetRange(energy(p - beside))) / (2 * beside);
        perRange.SetBin(i, p > 0 ? perRange.GetValueAt(i) / slope : 0);
    }
    if (low < width / 2 && perRange.GetLastIndex() > 0) perRange.SetBin(0, perRange.GetValueAt(1));

    double sum = 0, before = table.GetRange(energy(low));
    for (int i = 0; i < count; ++i) {
        const double momentum = low + (i + 0.5) * step;
        const double behind = table.GetRange(energy(momentum + step / 2));
        const double share = perRange.Value(momentum) * (behind - before);
        if (share > 0) {
            const double sigma =
                table.GetRangeStraggling(method == StragglingMethod::Convolution ? middleEnergy : energy(momentum));
            // never so narrow that the slices would show
            slices.push_back({share, (before + behind) / 2 * perMgCm2,
                              std::max({sigma, 0.7 * (behind - before), 1e-12}) * perMgCm2});
            sum += share;
        }
        before = behind;
    }
    for (Slice& slice : slices) slice.share /= sum;
}

double ImplantationDepths::GetFractionBelow(double depth) const
{
    double fraction = 0;
    for (const Slice& slice : slices) {
        const double z = (depth - slice.range) / slice.sigma;
        if (z > -5) fraction += slice.share * (z > 5 ? 1 : std::erfc(-z / std::numbers::sqrt2) / 2);
    }
    return std::min(fraction, 1.0);
}

double ImplantationDepths::GetDensity(double depth) const
{
    double density = 0;
    for (const Slice& slice : slices)
        density += slice.share / slice.sigma * std::exp(-Sqr((depth - slice.range) / slice.sigma) / 2);
    return density / std::sqrt(2 * std::numbers::pi);
}

double ImplantationDepths::GetLowest() const
{
    double lowest = GetHighest();
    for (const Slice& slice : slices) lowest = std::min(lowest, slice.range - 5 * slice.sigma);
    return std::max(lowest, 0.0);
}

double ImplantationDepths::GetHighest() const
{
    double highest = 0;
    for (const Slice& slice : slices) highest = std::max(highest, slice.range + 5 * slice.sigma);
    return highest;
}

Implantation CalcImplantationDepthDistribution(const BLOCK_Compound& block, const Ccalc& nucleus, bool stored,
                                               StragglingMethod method)
{
    Ccalc record = nucleus;
    if (stored) TransmitAgain(record);
    else TransmitInOwnLine(record, {.store = true, .keepAllRates = true, .noProductionTargets = true});

    Implantation result;
    if (!block.WasReached()) return result;
    result.arriving_pps = CalcRateAfterBlock(record, &block);
    result.entering_pps = result.arriving_pps * block.planes[0].spaceFactor * block.planes[1].spaceFactor;
    if (!(result.entering_pps > 0)) return result;
    result.depths = ImplantationDepths(record, block.momentumIn, block.material, method);
    result.fraction = result.depths.GetFractionBelow(block.material.GetThickness());
    return result;
}
