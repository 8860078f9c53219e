#include "studies/distributions/targetdepthplot.h"

#include "nucdata/compound.h"
#include "nucdata/matter/range.h"
#include "nucdata/proj.h"
#include "nucdata/tables/nuclideaxes.h"
#include "nucdata/targetmaterial.h"
#include "platform/options.h"
#include "platform/text.h"
#include "plotdata/samplecurve.h"
#include "reactions/mechanismnames.h"
#include "reactions/secondaryreactions.h"

#include <algorithm>

namespace {

// Abrasion-fission is followed in one region of excitation energies, which makes only a part of a fragment.
std::string NameRegion(const char* before)
{
    const int mechanism = Options().mechanism;
    return Mechanism::IsAbrasionFission(mechanism) ? std::string(before) + ReactionMechanismNames[mechanism] : "";
}

std::string DescribeReaction(const Celement& fragment)
{
    return Format("%s + %s -> %s   (NPsec=%d)", Projectile().GetTitle().c_str(), TargetMaterial().GetTitle(3).c_str(),
                  fragment.GetName(10).c_str(), Options().NPsecondary_reactions) +
           NameRegion("   ");
}

TMyPlot& AddDepthPane(Plot& plot, PanePlace place, const std::vector<distribution>& outputs, const char* yTitle,
                      Scale scale)
{
    const char* const legends[Base_SR::CurveCount] = {"Total output", "Primary fragments output",
                                                      "Secondary fragments output", "DX * [d(LostFragments)/dx]",
                                                      "Output without corrections"};
    std::vector<Curve> curves;
    for (int i = 0; i < Base_SR::CurveCount; ++i) curves.emplace_back(outputs[i], legends[i]);
    const ValueRange y = GetYRange(curves, Scale::Log);
    TMyPlot& pane = plot.AddPane(place);
    pane.SetupAxes({"Thickness, mg/cm$2$", {0.99 * outputs[0].GetBinWidth(), 1.01 * outputs[0].GetMax()}},
                   {yTitle, y.IsEmpty() ? y : ValueRange{0.9 * y.low, 1.2 * y.high}, scale}, Headroom::Slight);
    pane.SetCurves(std::move(curves), {.symbols = true});
    return pane;
}

Plot MakeDepthPlot(const Base_SR& memory, const Celement& fragment, int square)
{
    const Cproj& beam = Projectile();
    const Compound& target = TargetMaterial();
    const double ofBeam = GetRange(beam, beam.energy_MeVu, target),
                 ofFragment = GetRange(fragment, beam.energy_MeVu, target);
    Plot plot{
        PlotKind::FragmentsFromTarget,
        "Fragments output from a target",
        {DescribeReaction(fragment),
         Format("Ranges of %s & %s with energy %.1f MeV/u in %s are %.2e & %.2e mg/cm2", beam.GetName(10).c_str(),
                fragment.GetName(10).c_str(), beam.energy_MeVu, target.GetTitle(0).c_str(), ofBeam, ofFragment),
         Format("Number of nuclei in secondary reactions calculations: %d    Square: %d", memory.GetSize(), square)}};
    TMyPlot& own = AddDepthPane(plot, {0, 1000, 500, 0}, memory.fragmentCurves,
                                "Probability to produce the setting fragment", Scale::Linear);
    own.title = fragment.GetName(10);
    own.xMarker = MarkBetween(ofBeam, ofFragment);
    AddDepthPane(plot, {500, 1000, 1000, 0}, memory.sumCurves, "Probability to produce fragments", Scale::Log).title =
        "Sum of all calculated";
    return plot;
}

// The corner filter leaves out the parents between these two.
MarkerBand MarkGap(double nearBeam, double nearFragment)
{
    return nearBeam < nearFragment ? MarkerBand() : MarkBetween(nearFragment, nearBeam, 0.00001);
}

std::optional<Plot> MakeParentChart(const Base_SR& memory, const Celement& fragment)
{
    std::vector<MapCell> cells;
    for (size_t i = 1; i < memory.parents.size(); ++i)
        if (const Ccross& parent = memory.parents[i]; parent.value > 1e-30)
            cells.push_back({parent.nucleus.GetNDouble(), 0.5, parent.nucleus.GetZReal(), 0.5, parent.value});
    if (cells.empty()) return {};

    const auto atEnd = [&](int curve) { return memory.fragmentCurves[curve].GetLastValue(); };
    const double total = atEnd(Base_SR::TotalOutput), primary = atEnd(Base_SR::PrimaryOutput);
    Plot plot{PlotKind::Chart,
              "Parent nuclei: multistep production probability",
              {DescribeReaction(fragment),
               Format("%s fragment output =>   Total: %.2e     Primary: %.2e     Secondary: %.2e",
                      fragment.GetName(10).c_str(), total, primary, atEnd(Base_SR::SecondaryOutput)),
               Format("Total / Primary: %.2e      Lost fragments: %.2e      Without corrections: %.2e",
                      primary < 1e-130 ? 0 : total / primary, atEnd(Base_SR::LostFragments),
                      atEnd(Base_SR::WithoutCorrections))}};

    const Cproj& beam = Projectile();
    const int lowZ = std::max(std::min(fragment.GetZ(), beam.GetZ()) - 1, 1);
    const int lowN = std::max(std::min(fragment.GetN(), beam.GetN()) - 1, 0);
    TMyPlot& pane = plot.AddPane({0, 1000, 900, 0});
    pane.SetupAxes({"Neutrons(N)", {std::max(0., lowN - 1.4), beam.GetN() + 2 + 1.4}},
                   {"Protons(Z)", {std::max(0., lowZ - 1.4), beam.GetZ() + 1 + 1.4}});
    pane.unit = " ";
    CellMap& map = pane.SetCellValues(std::move(cells), Scale::Log);
    map.ToggleChartColouring();
    map.AddRegion(beam.GetN(), beam.GetZ(), 0.25);
    map.AddRegion(fragment.GetN(), fragment.GetZ(), 0.25);
    map.BuildNuclideCells(Axis::N, Axis::Z);

    const SecReactionSettings& settings = Settings().secReactions;
    const SecReactionFilter& filter =
        Options().mechanism == Mechanism::Fragmentation ? settings.fragmentation : settings.fission;
    if (filter.FilterUse2 == 1 || filter.FilterUse2 == 3) {
        pane.yMarker = MarkGap(beam.GetZ() - filter.ZdeltaTop - 0.5, fragment.GetZ() + filter.ZdeltaBot + 0.5);
        pane.xMarker = MarkGap(beam.GetN() - filter.NdeltaTop - 0.5, fragment.GetN() + filter.NdeltaBot + 0.5);
    }
    return plot;
}

std::string ListContributions(std::vector<Ccross> parents, const Celement& fragment)
{
    std::ranges::stable_sort(parents, std::greater(), &Ccross::value);
    std::string text = Format(
        "! Parent nuclei of %s from %s + %s%s\n! nucleus     Z    N   probability per beam particle\n",
        Trim(fragment.GetName()).c_str(), Projectile().GetTitle(1).c_str(), TargetMaterial().GetTitle(2).c_str(),
        NameRegion(", ").c_str());
    for (const Ccross& parent : parents)
        AppendFormat(text, "%9s  %4d %4d   %.3e%s\n", parent.nucleus.GetName().c_str(), parent.nucleus.GetZ(),
                     parent.nucleus.GetN(), parent.value, parent.nucleus.IsBeam() ? "   beam" : "");
    return text;
}

}  // namespace

std::optional<TargetDepthPlots> MakeTargetDepthPlots(const Celement& fragment, User* user)
{
    Base_SR memory;
    const int square = SecondaryReactionsInTarget(memory, user, TargetMaterial(), SecondaryProcedure::Plots, fragment);
    if (square < 1) return {};
    return TargetDepthPlots{MakeDepthPlot(memory, fragment, square), MakeParentChart(memory, fragment),
                            ListContributions(memory.parents, fragment)};
}
