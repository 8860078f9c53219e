#include "studies/matter/rutherfordplot.h"

#include "nucdata/compound.h"
#include "nucdata/proj.h"
#include "nucdata/targetmaterial.h"
#include "platform/text.h"
#include "plotdata/samplecurve.h"
#include "reactions/ruthdistr.h"
#include "transport/captions.h"

#include <algorithm>

static constexpr char AngleTitle[] = "Angle [Lab-deg]", ProbabilityTitle[] = "Probability [1/deg]";

RutherfordPlot MakeRutherfordPlot()
{
    const Compound& target = TargetMaterial();
    const RuthDistr scattering(Projectile(), Projectile().energy_MeVu, target, target.GetEntry3(), 90, 2);
    switch (scattering.GetMethod()) {
        case RuthDistr::WrongEnergy: return {{}, "Wrong beam energy!"};
        case RuthDistr::ZeroThickness: return {{}, "Zero thickness target!"};
        case RuthDistr::TooThick: return {{}, "The target is too thick!"};
        case RuthDistr::NoStraggling: return {{}, "Wrong AngStraggling!\n not used, or factor 0?"};
    }

    const double all = scattering.tailIntegral + scattering.stragglingIntegral, tail = scattering.tailIntegral / all;
    Plot plot{
        PlotKind::EnergyLoss,
        "Angular Straggling & Rutherford scattering probabilities in compound",
        {GetSettingsCaption(CaptionLine::SetUp, false),
         "Grazing & maximum kinematic angles (in degrees) @ middle of material:",
         Format("RMS~Straggling~$space$ : %.2f deg;   Contribution:  Straggling %.1f%% &  Rutherford scattering tail "
                "%.2g%%;  IRatio=%.3f",
                scattering.rmsAngle, 100 * (1 - tail), 100 * tail, all)}};
    plot.maximised = true;

    std::vector<Curve> probabilities, energies;
    for (const RuthDistr::Element& element : scattering.elements) {
        const Celement& nucleus = target.GetIngredient(element.ingredient);
        const std::string legend = "scattering in " + nucleus.GetName();
        probabilities.emplace_back(element.scattering, legend);
        Curve& energy = energies.emplace_back(element.energy, legend);
        std::ranges::replace(energy.y, 0., NoValue);    // beyond the largest angle
        AppendFormat(plot.lines[1], "   [%d] %s : %.1f & %.2f;", element.ingredient, nucleus.GetName(10).c_str(),
                     element.grazingAngle, element.maxAngle);
    }
    probabilities.emplace_back(scattering.straggling, "Angular Straggling in Compound");
    probabilities.emplace_back(scattering.total, "Final total");

    const distribution2& total = scattering.total;
    const double widest = total.GetMaxX() + 1, zoomed = std::min(1.5 * scattering.rmsAngle + 2, widest);
    // Beyond the grazing angle only the Gaussian is left, which falls by hundreds of decades.
    const ValueRange height{0.9 * std::max(total.GetMinPositiveValue(), 1e-12 * total.GetMaxValue()), 1.1 * total.GetMaxValue()};
    ValueRange energy = GetYRange(energies, Scale::Log);
    energy.Include(scattering.middleEnergy);

    // Single scattering takes over at the half maximum of the Gaussian, and ends where the nuclei touch.
    const double from = 1.18 * scattering.rmsAngle, to = scattering.elements.front().grazingAngle;
    const auto add = [&](PanePlace place, const char* title, AxisScale x, AxisScale y, const std::vector<Curve>& curves,
                         bool symbols) {
        TMyPlot& pane = plot.AddPane(place);
        pane.title = title;
        pane.SetupAxes(std::move(x), std::move(y), Headroom::Slight);
        pane.SetCurves(curves, {.symbols = symbols});
        pane.xMarker = MarkBetween(from, to);
    };
    const AxisScale probability{ProbabilityTitle, height, Scale::Log};
    add({0, 1000, 500, 500}, "P: log-log", {AngleTitle, {0.009, widest}, Scale::Log}, probability, probabilities,
        false);
    add({0, 500, 500, 0}, "P: lin-log", {AngleTitle, {0.009, widest}}, probability, probabilities, false);
    add({500, 1000, 1000, 500}, "P: lin-log zoom", {AngleTitle, {0.009, zoomed}},
        {ProbabilityTitle, {std::max(0.9 * total.Interpolate(zoomed), height.low), height.high}, Scale::Log},
        probabilities, true);
    add({500, 500, 1000, 0}, "Energy after Scattering", {AngleTitle, {0, widest}},
        {"Energy in the middle of the compound [MeV/u]", {0.9 * energy.low, 1.1 * energy.high}}, energies, true);
    return {std::move(plot), "", tail};
}
