/*
 * Turns the memory of secondary reactions into reduced cross sections or coefficients, and these
 * into text and plots. The memory is filled first; the computed vector then has one value per
 * entry, and text and plots find a nucleus by the same index. So the memory must not change
 * between computing a vector and showing it. Models are asked through global options, which are
 * changed for a while and then put back.
 */
#include "reactions/usercs/reducedcrosssections.h"

#include <algorithm>
#include <bit>
#include <utility>

#include "nucdata/compound.h"
#include "nucdata/proj.h"
#include "nucdata/reglage.h"
#include "nucdata/targetmaterial.h"
#include "platform/options.h"
#include "platform/text.h"
#include "plotdata/chains/chainplot.h"
#include "reactions/crosssectionchart.h"
#include "reactions/epax.h"
#include "reactions/mechanismnames.h"
#include "reactions/modelcrosssections.h"
#include "reactions/secondaryreactions.h"

namespace {

// Lies above SmallestCrossSection_mb, so a cross section that was merely raised to that floor of
// 1e-99 still counts as none.
constexpr double Negligible_mb = 1e-97;

// While it lives, a model run that is needed covers all elements without a question.
class WholeChart {
public:
    // The copy is taken before the body changes anything, so it holds the caller's settings.
    WholeChart() : before(AblationRangeSettings())
    {
        AblationRange& range = AblationRangeSettings();
        range.promptMode = AblationRange::Calculate;
        range.minimumZ = 1;
        // Otherwise a stop left over from an earlier run would end this one at its first check.
        range.escapeRequested = false;
    }
    // This also puts back escapeRequested, so a stop made meanwhile can be seen only while the
    // object lives.
    ~WholeChart() { AblationRangeSettings() = before; }

private:
    const AblationRange before;
};

// Pick-up reaches a little beyond the beam.
Celement GetHeaviestNucleus() { return Celement(Projectile().GetZ() + 1, Projectile().GetN() + 2); }

// The model takes its region from the global mechanism, so each region is switched in there in
// turn. Bits of HML_show tell which ones take part: with 5 (binary 101) these are regions 0 and 2,
// and if region 0 is the present one, only region 2 is added. Other mechanisms give 0.
double SumOtherRegions(const Celement& nucleus)
{
    OptionRecord& options = Options();
    const int main = options.mechanism;
    if (!Mechanism::IsAbrasionFission(main)) return 0;
    double sum = 0;
    for (int region = 0; region < 3; ++region) {
        options.mechanism = Mechanism::AbrasionFissionLow + region;
        if (options.mechanism != main && (options.HML_show >> region & 1))
            sum += CrossSections().CrossSectionOfNucleus(nucleus);
    }
    // Must happen before the return: the caller goes on asking for cross sections of the present
    // mechanism.
    options.mechanism = main;
    return sum;
}

std::string GetReactionText(bool typeset)
{
    return Format("%s + %s -> %s   (NPsec=%d)", Projectile().GetTitle(typeset ? 0 : 1).c_str(),
                  TargetMaterial().GetTitle(typeset ? 3 : 2).c_str(),
                  CurrentNucleus().GetName(typeset ? 10 : 0).c_str(),
                  Options().NPsecondary_reactions);
}

// The points of the chains between their first and last nucleus in the memory.
struct PointCount {
    int shown = 0, noNucleus = 0, notInMemory = 0, noValue = 0;
};

// Each point of a chain falls into exactly one of the four counts. Points below the upper end are
// visited, not the end itself.
PointCount CountPoints(const ChainPlot& chains)
{
    ChartLine line{Axis::Z, chains.choice.axis};
    line.fixedKind = BaseAxisKind(chains.choice.kind, line.runningKind);
    PointCount count;
    for (int constant : ListAxisValues(chains.range.GetAxisRange())) {
        FindAxisRange(line, constant, chains.known);
        for (int x = line.lower; x < line.upper; ++x) {
            const int code = NuclideCodeFromAxes(line.fixedKind, line.runningKind, constant, x);
            if (code < 0) {
                ++count.noNucleus;
                continue;
            }
            // The code packs both numbers as 1000 Z + N: 50078 is Z = 50, N = 78.
            const Celement nucleus(code / 1000, code % 1000);
            if (!chains.known(nucleus)) ++count.notInMemory;
            else ++(HasValue(chains.quantities.front().of(nucleus).value) ? count.shown : count.noValue);
        }
    }
    return count;
}

}    // namespace

bool CalcSecondaryReactionsDownToHydrogen(User* user)
{
    const WholeChart range;
    // The present nucleus stays hydrogen after the call, also when the user stops it.
    CurrentNucleus().SetBareZN(1, 0);
    // For a beam with Z = 20, N = 28 the square begins at Z = 21, N = 30.
    const Celement heaviest = GetHeaviestNucleus();
    return SecondaryReactionsInTarget(SecondaryReactionMemory(), user, TargetMaterial(),
                                      SecondaryProcedure::AllCoefficients, Celement(1, 0), &heaviest) > 0;
}

// Entries keep NoValue unless they reach Negligible_mb. In the mode for coefficients the test is
// on the model's primary cross section, so nuclei made by secondary reactions alone get no
// coefficient there, but they can have a reduced cross section.
std::vector<double> ComputeReducedCrossSections(ReducedMode mode)
{
    const WholeChart range;
    const Base_SR& memory = SecondaryReactionMemory();
    std::vector<double> values(memory.GetSize(), NoValue);
    for (int i = 0; i < std::ssize(values); ++i) {
        const Celement nucleus = *memory.GetNucleus(i);
        const double primary = std::max(CrossSections().CrossSectionOfNucleus(nucleus), SmallestCrossSection_mb);
        if (mode == ReducedMode::Coefficients) {
            if (primary >= Negligible_mb) values[i] = memory.GetCorrectionAt(i);
        } else {
            // The coefficient belongs to the cross section with which it was calculated, which may be the user's.
            const double secondary = (memory.GetCorrectionAt(i) - 1) * DirectCrossSection(nucleus);
            // With 5 mb from the model, 4 mb from the user and a factor of 1.5, the secondary part
            // is 0.5 * 4 = 2 mb and the sum 7 mb. A nucleus that the beam does not make may have
            // 1e97 as its factor; times 1e-99 mb this still gives the right 0.01 mb.
            const double reduced = primary + secondary + SumOtherRegions(nucleus);
            if (reduced >= Negligible_mb) values[i] = reduced;
        }
        // Asking for a cross section can start a model run that the user stops. The values so far
        // are then dropped as a whole, and the test has to come while the range object lives.
        if (AblationRangeSettings().escapeRequested) return {};
    }
    return values;
}

bool AreRegionsSummed()
{
    // The mask keeps the bits of the three regions: 5 has two of them set and gives true, 4 has
    // one and gives false.
    return Mechanism::IsAbrasionFission(Options().mechanism) && std::popcount(Options().HML_show & 7u) > 1;
}

std::string MakeReducedCrossSectionText(const std::vector<double>& reduced)
{
    const Base_SR& memory = SecondaryReactionMemory();
    std::string text = Format("! Reduced cross sections = Calculated CS with SecondaryReactions\n! %s\n"
                              "! primary reaction \"%s\"\n! Total number of SR coefficients = %d\n"
                              "! Protons(Z) Neutrons(N) CS(mb)\n",
                              GetReactionText(false).c_str(), ReactionMechanismNames[Options().mechanism],
                              memory.GetSize());
    // The vector must belong to the present memory, as GetNucleus returns null beyond its end.
    // Nuclei without a value get no line, so there can be fewer lines than the total in the
    // heading.
    for (int i = 0; i < std::ssize(reduced); ++i)
        if (HasValue(reduced[i]))
            AppendFormat(text, "%d\t%d\t%.4e\n", memory.GetNucleus(i)->GetZ(), memory.GetNucleus(i)->GetN(),
                         reduced[i]);
    return text;
}

Plot MakeSecondaryCoefficientPlot(const std::vector<double>& coefficients)
{
    const Base_SR& memory = SecondaryReactionMemory();
    std::vector<NuclideValue> cells;
    for (int i = 0; i < std::ssize(coefficients); ++i)
        if (coefficients[i] > 0)
            cells.push_back({memory.GetNucleus(i)->GetZ(), memory.GetNucleus(i)->GetN(), coefficients[i]});

    const Celement corner = GetHeaviestNucleus();
    Plot plot = MakeNuclideChart("Secondary reactions coefficients for transmission calculations", cells, "", &corner);
    // Here N comes before Z, the reverse of the cells above. The chart has to hold a CellMap, or
    // std::get throws.
    std::get<CellMap>(plot.panes[0].content).AddRegion(Projectile().GetN(), Projectile().GetZ(), 0.25);
    plot.lines[0] = "Coefficients for fragments with NONZERO primary production cross section";
    plot.lines[1] = GetReactionText(true);
    plot.lines[2] = Format("Total number of SR coefficients = %d;   Number with nonzero primary cross sections = %zu",
                           memory.GetSize(), cells.size());
    return plot;
}

Plot MakeReducedCrossSectionPlot(const std::vector<double>& reduced, const PlotTypeChoice& choice,
                                 const PlotTypeRange& range)
{
    // Indexed by the distance from Axis::MeanN, so the order must match that of the summary kinds
    // in the enumeration.
    static const char* const summaries[] = {"<N> / Z", "sum(CS); Z=const", "sum(CS); A=const", "sum(CS); N=const"};
    Base_SR& memory = SecondaryReactionMemory();
    ChainPlot chains{.choice = choice, .range = range};
    const std::string summary = chains.IsSummary() ? summaries[choice.kind - Axis::MeanN] : "";
    chains.quantities = {{summary, [&](const Celement& nucleus) {
        // A negative index stands for an empty memory or an absent nucleus; both end as NoValue.
        const int i = memory.FindNucleus(nucleus);
        return NucleusValue(i >= 0 && i < std::ssize(reduced) ? reduced[i] : NoValue);
    }}};
    chains.known = [&](const Celement& nucleus) { return memory.FindNucleus(nucleus) >= 0; };
    chains.title = "Reduced cross sections";
    // The mean N over Z is a plain ratio, so it alone of the summaries goes without a unit.
    chains.valueTitle = summary.empty() ? "Cross Section (mb)" : summary + (choice.kind == Axis::MeanN ? "" : " [mb]");
    chains.unit = "mb";
    chains.scale = Scale::Log;
    chains.margins = {.lowFactor = 0.9, .highFactor = 1.01};
    chains.rightMargin = 0.6;
    chains.marked = Projectile();

    Plot plot = MakeChainPlot(chains);
    TMyPlot& pane = plot.panes[0];
    if (auto* map = std::get_if<CellMap>(&pane.content)) {
        map->AddRegion(pane.xMarker.centre, pane.yMarker.centre, 0.4);
        map->ToggleChartColouring();
    }
    const PointCount count = CountPoints(chains);
    plot.lines[1] = GetReactionText(true);
    plot.lines[2] = Format("Total number of SR coefficients = %d;   Number of reduced CS = %d  "
                           "$(bad1=%d  bad2=%d  bad3=%d)$",
                           memory.GetSize(), count.shown, count.noNucleus, count.notInMemory, count.noValue);
    return plot;
}
