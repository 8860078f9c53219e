#include "reactions/fusion/excitationfunction.h"

#include "evaporation/abrasionablation.h"
#include "evaporation/compoundevaporation.h"
#include "evaporation/fissioncs.h"
#include "platform/novalue.h"
#include "platform/remainingtime.h"
#include "platform/text.h"
#include "reactions/fusion/compoundnuclei.h"
#include "reactions/fusion/partialwaves.h"
#include "reactions/reactionnew.h"

#include <algorithm>
#include <functional>

namespace {

// All five energies are straight lines in that of the centre of mass: slope x E_cm + offset.
struct EnergyLine {
    double slope = 1, offset = 0;
};

EnergyLine LineOf(const C_fusion_compound& compound, FusionEnergyAxis axis)
{
    const double target = compound.GetTargetMass(), whole = compound.GetNuclearMass();
    switch (axis) {
        case FusionEnergyAxis::BeamPerNucleon: return {whole / (target * compound.GetProjectileMass())};
        case FusionEnergyAxis::Beam: return {whole / target};
        case FusionEnergyAxis::CentreOfMass: break;
        case FusionEnergyAxis::Excitation: return {1, compound.GetQValue()};
        case FusionEnergyAxis::Recoil: return {whole / target - 1};
    }
    return {};
}

// Lets so many captured nuclei decay. False when the user stopped it.
bool Decay(ExcitationPoint& point, const ReactionNew& reaction, double capture_mb, const PartialWaves& waves,
           const Celement& product, bool fissionFragment, bool withProduct, RunMonitor* monitor)
{
    if (!fissionFragment) {
        std::array<CompoundDecay, 3> atRest{{{reaction.excitation, 1}}};
        if (!RunCompoundEvaporationAtDepths(reaction.compound, atRest, 0, 0, nullptr, monitor)) return false;
        CompoundNuclei nuclei;
        nuclei.Add(reaction, capture_mb * waves.compound, waves);
        AblationTask task = nuclei.MakeTask();
        task.lastZ = product.GetZ();
        const ManagementAbrationAblation run(task, monitor, GetCompoundDecaySettings());
        point.product = run.GetCrossSection(product.GetA(), product.GetZ());
        point.fission = run.GetTotalFission() + capture_mb * GetFissionBesideCompound(waves, atRest[0].fission_mb);
        point.breakup = run.GetTotalBreakup();
        return !run.WasStopped();
    }

    const std::optional<FusionDecay> decay = CalcFusionDecay(reaction, monitor);
    if (!decay) return false;
    point.fission = decay->fission * capture_mb;
    point.breakup = decay->breakup * capture_mb;
    if (!withProduct) return true;

    point.product = 0;
    if (point.fission <= 0) return true;
    FissionCS yields(reaction.compound, Mechanism::FusionFission);
    yields.SetCrossSection(point.fission);
    yields.SetExcitationEnergy(reaction.excitation);
    if (!yields.ComputeZNYields(2, MaxZ, monitor)) return false;
    point.product = yields.GetYield(product.GetZ(), product.GetN());
    return true;
}

// A residue may be made only within one step of the range. Points are added halfway while a neighbour of the highest one
// is much lower, and below the first one that makes any, as a line from there down to 0 would pass the steep start of
// fusion.
void ResolvePeak(ExcitationFunction& function, const std::function<ExcitationPoint(double energy)>& calc)
{
    constexpr int MostHalvings = 6;
    constexpr double Resolved = 0.95;
    std::vector<ExcitationPoint>& points = function.points;
    const auto halve = [&](size_t i) {    // the interval in front of a point
        const ExcitationPoint middle = calc((points[i - 1].energy + points[i].energy) / 2);
        if (!function.stopped) points.insert(points.begin() + i, middle);
    };
    for (int halving = 0; halving < MostHalvings && !function.stopped; ++halving) {
        const size_t best = std::ranges::max_element(points, {}, &ExcitationPoint::product) - points.begin();
        const size_t low = best > 0 ? best - 1 : 0, high = std::min(best + 1, points.size() - 1);
        if (std::min(points[low].product, points[high].product) >= Resolved * points[best].product) break;
        if (high > best) halve(high);
        if (low < best) halve(best);
    }
    for (int halving = 0; halving < MostHalvings && !function.stopped; ++halving) {
        const size_t first =
            std::ranges::find_if(points, [](const ExcitationPoint& p) { return p.product > 0; }) - points.begin();
        if (first == 0 || first == points.size() || points[first].product <= points[first - 1].compound) break;
        halve(first);
    }
}

// Takes away the points that a straight line between their neighbours replaces best.
std::vector<ExcitationPoint> Thin(std::vector<ExcitationPoint> points, size_t count)
{
    while (points.size() > std::max<size_t>(count, 2)) {
        size_t least = 1;
        double smallest = 1e300;
        for (size_t i = 1; i + 1 < points.size(); ++i) {
            const ExcitationPoint &a = points[i - 1], &b = points[i], &c = points[i + 1];
            const double area = std::abs((b.energy - a.energy) * (c.product - a.product) -
                                         (c.energy - a.energy) * (b.product - a.product));
            if (area < smallest) smallest = area, least = i;
        }
        points.erase(points.begin() + least);
    }
    return points;
}

}  // namespace

double EnergyToCM(const C_fusion_compound& compound, double energy, FusionEnergyAxis axis)
{
    const EnergyLine line = LineOf(compound, axis);
    return (energy - line.offset) / line.slope;
}

double EnergyFromCM(const C_fusion_compound& compound, double eCm_MeV, FusionEnergyAxis axis)
{
    const EnergyLine line = LineOf(compound, axis);
    return line.slope * eCm_MeV + line.offset;
}

ExcitationFunction CalcExcitationFunction(const C_fusion_compound& compound, const Celement& product,
                                          bool fissionFragment, const FusionPlotChoice& choice, int intervals,
                                          RunMonitor* monitor)
{
    ExcitationFunction result;
    const int Z = std::min(product.GetZ(), compound.GetZ());
    result.product = Celement(Z, std::min(product.GetA(), compound.GetA()) - Z);
    result.intervals = intervals;

    std::vector<double> grid(intervals + 1);
    BuildEnergyGrid(grid.data(), intervals + 1, choice.high, choice.low, false);
    ReactionNew reaction(compound.GetProjectile(), compound.GetTarget(), 1);
    const auto calc = [&](double energy, bool decays, RunMonitor* inner) {
        const double eCm = EnergyToCM(compound, energy, choice.energyAxis);
        reaction.SetCMEnergy(eCm);
        ExcitationPoint point;
        point.energy = energy;
        point.beam_MeVu = EnergyFromCM(compound, eCm, FusionEnergyAxis::BeamPerNucleon);
        point.classical = reaction.fusion.classical_mb;
        point.quantum = reaction.fusion.quantum_mb;
        const PartialWaves waves = ComputePartialWaves(reaction);
        point.compound = reaction.fusion.crossSection_mb * waves.GetFusing();
        point.totalBass = reaction.csBassTotal;
        point.totalKox = reaction.csKox;
        const double capture_mb = choice.oneBarn ? 1000 / waves.GetFusing() : reaction.fusion.crossSection_mb;
        if (!result.stopped && decays && capture_mb > 0 && reaction.excitation > 0)
            result.stopped =
                !Decay(point, reaction, capture_mb, waves, result.product, fissionFragment, choice.residue, inner);
        if (result.stopped) point.product = point.fission = point.breakup = NoValue;
        return point;
    };

    bool decays = choice.residue || choice.showFissionChannels;
    double largest = 0;
    RemainingTime progress(monitor, intervals + 1);
    for (double energy : grid) {
        if (decays && !result.stopped) result.stopped = !progress.GoOn(result.points.size());
        const ExcitationPoint& point = result.points.emplace_back(calc(energy, decays, progress.Inner()));
        // Far above its peak a residue does not come back.
        largest = std::max(largest, point.product);
        if (point.product * 1e5 < largest && !choice.showFissionChannels) decays = false;
    }
    if (choice.residue && largest > 0)
        ResolvePeak(result, [&](double energy) { return calc(energy, true, progress.Inner()); });
    return result;
}

std::string FormatExcitationFunction(const ExcitationFunction& function, const Compound& target,
                                     const C_fusion_compound& compound, const FusionPlotChoice& choice)
{
    const auto beam_MeVu = [&](double energy) {
        return EnergyFromCM(compound, EnergyToCM(compound, energy, choice.energyAxis), FusionEnergyAxis::BeamPerNucleon);
    };
    std::string text = Format("! beam: %s\n! target: %d%s\n! reaction: FusionResidual\n! fragment: %s\n",
                              compound.GetProjectile().GetName().c_str(), compound.GetTarget().GetA(),
                              target.GetTitle(0).c_str(), function.product.GetName().c_str());
    const std::vector<ExcitationPoint> points = Thin(function.points, function.intervals + 1);
    AppendFormat(text, "! N=%zu\n! Low=%.3f\n! High=%.3f\n", points.size(), beam_MeVu(choice.low),
                 beam_MeVu(choice.high));
    for (const ExcitationPoint& point : points) AppendFormat(text, "%.3f %.3g\n", point.beam_MeVu, point.product);
    return text;
}
