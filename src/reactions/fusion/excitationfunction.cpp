#include "reactions/fusion/excitationfunction.h"

#include "evaporation/abrasionablation.h"
#include "evaporation/fissioncs.h"
#include "platform/novalue.h"
#include "platform/remainingtime.h"
#include "platform/text.h"
#include "reactions/fusion/compoundnuclei.h"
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

// Lets so many compound nuclei decay. False when the user stopped it.
bool Decay(ExcitationPoint& point, const ReactionNew& reaction, double fusion_mb, const Celement& product,
           bool fissionFragment, bool withProduct, RunMonitor* monitor)
{
    EvaporationSettings settings = Settings().evaporation;
    settings.channel[DecayChannel::Fission] = settings.channel[DecayChannel::Breakup] = 1;
    AblationTask task;
    if (fissionFragment) {    // as in their rates, these compound nuclei don't turn
        task.initial = reaction.compound;
        task.lower_MeV = reaction.excitation - 0.25;
        task.upper_MeV = reaction.excitation + 0.25;
        task.crossSection_mb = fusion_mb;
    } else {
        CompoundNuclei nuclei(reaction);
        nuclei.Add(fusion_mb);
        task = nuclei.MakeTask();
    }
    task.lastZ = product.GetZ();
    const ManagementAbrationAblation run(task, monitor, settings);
    if (run.WasStopped()) return false;
    point.product = run.GetCrossSection(product.GetA(), product.GetZ());
    point.fission = std::min(run.GetTotalFission(), fusion_mb);
    point.breakup = std::min(run.GetTotalBreakup(), fusion_mb);
    if (!fissionFragment || !withProduct) return true;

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
        point.compound = reaction.fusion.crossSection_mb * reaction.formationProbability;
        point.totalBass = reaction.csBassTotal;
        point.totalKox = reaction.csKox;
        const double fusion_mb = choice.oneBarn ? 1000 : point.compound;
        if (!result.stopped && decays && fusion_mb > 0 && reaction.excitation > 0)
            result.stopped =
                !Decay(point, reaction, fusion_mb, result.product, fissionFragment, choice.residue, inner);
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
                              compound.GetProjectile().GetName().c_str(), target.GetIngredientA(0),
                              target.GetTitle(0).c_str(), function.product.GetName().c_str());
    const std::vector<ExcitationPoint> points = Thin(function.points, function.intervals + 1);
    AppendFormat(text, "! N=%zu\n! Low=%.3f\n! High=%.3f\n", points.size(), beam_MeVu(choice.low),
                 beam_MeVu(choice.high));
    for (const ExcitationPoint& point : points) AppendFormat(text, "%.3f %.3g\n", point.beam_MeVu, point.product);
    return text;
}
