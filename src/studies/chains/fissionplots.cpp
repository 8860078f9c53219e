#include "studies/chains/fissionplots.h"

#include "nucdata/collision/fusioncompound.h"
#include "nucdata/compound.h"
#include "nucdata/proj.h"
#include "nucdata/targetmaterial.h"
#include "platform/text.h"
#include "platform/user.h"
#include "reactions/fissionmeans.h"
#include "reactions/modelcrosssections.h"

#include <utility>

namespace {

const struct {
    const char *title, *unit;
} Items[] = {{"Kinetic Energy of fragment(s)", "MeV"},
             {"Excitation Energy of fragment(s)", "MeV"},
             {"Number of emitted nucleons (dA_in)", "nucl"},
             {"Number of emitted neutrons (dN_in)", "neut"},
             {"Charge change (dZ_in)", "dZ"},
             {"Number of emitted nucleons from excited fragment (dA_out)", "nucl"},
             {"Number of emitted neutrons from excited fragment (dN_out)", "neut"},
             {"Charge change of excited fragment (dZ_out)", "dZ"}};

std::string DescribeModel(const FissionSources& sources, bool averaged)
{
    const OptionRecord& options = Options();
    std::string text = "\"Average weighted\" mode;";
    if (!averaged && !sources.Get().empty()) {
        const FissileNucleus& nucleus = sources.Get().front()->GetFissileNucleus();
        text = Format("%s*   Ex.Energy: %.1f MeV;", nucleus.GetName(10).c_str(), nucleus.excitation_MeV);
    }
    const FissionShell &first = options.shellSet[0], &second = options.shellSet[1];
    return text + Format("    TXEmethod: %1d%s    Shells: N1={%d,%.2f,%.2f},  N2={%d,%.2f,%.2f}", options.FisTXEmethod,
                         options.FisTXEmethod == 1 ? Format(" (f=%.4f);", options.Fis_f).c_str() : ";", first.N,
                         first.dU, first.C, second.N, second.dU, second.C);
}

}  // namespace

FissionSources::FissionSources(const FissionPlotChoice& choice, User& user)
{
    // Asking for any fragment brings the yields that the program keeps up to date.
    constexpr int anyA = 20, anyZ = 10;
    const int mechanism = Options().mechanism;
    if (mechanism == Mechanism::FusionFission) {
        FissionCrossSectionFusion(anyA, anyZ, false, &user);
        AblationRangeSettings().escapeRequested = false;
        yields = {FissionYieldModels(mechanism).yields.get()};
    } else if (mechanism == Mechanism::CoulombFission) {
        BuildCoulombFissionCS(coulomb, choice.manual ? choice.excitation_MeV : 0,
                              choice.manual ? choice.differential_mbMeV : 0, user.Watch("Coulomb fission").get());
        yields = {coulomb.yields.get()};
    } else {
        const auto monitor = user.Watch("Abrasion-Fission");
        for (int region = 0; region < 3 && (yields.empty() || yields.back()); ++region) {
            if (choice.region == FissionPlotChoice::AllRegions ? !(Options().HML_show >> region & 1) : choice.region != region)
                continue;
            FissionCrossSectionAbrasion(anyA, anyZ, region, false, monitor.get());
            yields.push_back(FissionYieldModels(Mechanism::AbrasionFissionLow + region).yields.get());
        }
    }
    stopped = std::erase(yields, nullptr) > 0;
}

double FissionSources::GetCrossSection(const Celement& fragment, bool initial) const
{
    double sum = 0;
    for (FissionCS* source : yields)
        sum += initial ? source->GetExcitedYield(fragment.GetZ(), fragment.GetN())
                       : source->GetYield(fragment.GetZ(), fragment.GetN());
    return sum;
}

void FissionSources::Prepare(ChainPlot& chains) const
{
    chains.known = [this](const Celement& nucleus) { return IsKnownOrFissionProduct(nucleus, yields); };
    chains.marked = GetReactingNucleus();
}

Celement GetReactingNucleus()
{
    const int mechanism = Options().mechanism;
    if (mechanism != Mechanism::FusionResidue && mechanism != Mechanism::FusionFission) return Projectile();
    return C_fusion_compound(Projectile(), TargetMaterial());
}

void ShowAllFragmentsOfProjectile(TMyPlot& pane, const PlotTypeChoice& choice)
{
    // Neutron excesses may be negative, and those of fragments lie on both sides of the projectile's.
    const auto span = [](int kind, const PlotAxis& cells) {
        const double lowest = kind == Axis::NminusZ ? -10 : kind == Axis::Nminus2Z ? -70 : 2;
        return ValueRange{std::min(lowest, cells.GetHome().low),
                          std::max(AxisValue(Projectile().GetZ(), Projectile().GetN(), kind) + 1.0, cells.GetHome().high)};
    };
    pane.axes.Set(span(choice.kind, pane.axes.x), Scale::Linear, span(choice.axis, pane.axes.y), Scale::Linear);
}

std::optional<Plot> MakeFissionDistributionPlot(const PlotTypeChoice& choice, const PlotTypeRange& range,
                                                const FissionPlotChoice& fission, User& user)
{
    const FissionSources sources(fission, user);
    if (sources.WasStopped()) return {};

    const auto& [title, unit] = Items[int(fission.item)];
    ChainPlot chains{.choice = choice, .range = range, .means = true, .title = title, .unit = unit};
    const std::string name = Format(chains.IsSummary() ? "<%s>" : "%s", FissionItemNames[int(fission.item)]);
    chains.valueTitle = name + " (" + unit + ")";
    chains.margins = chains.IsSummary() ? ValueMargins{.below = 0.1, .above = 0.1, .notNegative = true}
                                        : ValueMargins{.lowFactor = 0.9, .highFactor = 1.01, .headroom = Headroom::Wide};
    chains.quantities = {{name, [&](const Celement& fragment) {
        const FragmentMean mean = CalcFragmentMean(sources.Get(), fragment, fission.item, fission.bothFragments);
        NucleusValue result(mean.value);
        result.weight = mean.yield_mb;
        return result;
    }}};
    sources.Prepare(chains);

    Plot plot = MakeChainPlot(chains);
    const OptionRecord& options = Options();
    if (TMyPlot& pane = plot.panes[0]; choice.twoDimensional) {
        if (options.mechanism == Mechanism::CoulombFission) ShowAllFragmentsOfProjectile(pane, choice);
        for (PlotAxis* axis : {&pane.axes.x, &pane.axes.y})
            axis->title += IsOfExcitedFragment(fission.item) ? "   -- excited --" : "   -- final --";
    }
    plot.lines[0] = Format("--- %s ---      %s + %s ->  %s", fission.bothFragments ? "sum of BOTH fragments" : "just ONE fragment",
                           Projectile().GetTitle().c_str(), TargetMaterial().GetTitle(3).c_str(),
                           GetChainsText(choice, range).c_str());
    plot.lines[1] = DescribeModel(sources, Mechanism::IsAbrasionFission(options.mechanism) &&
                                               fission.region == FissionPlotChoice::AllRegions);
    plot.lines[2] = Format("Fission =>  Odd-Even corrections: %s;     Post-scission evaporation: %s",
                           options.OddEvenCorrections == 1 ? "Yes" : "No", options.PostScissionEvaporation == 1 ? "Yes" : "No");
    return plot;
}
