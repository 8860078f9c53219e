#include "calculators/evaporation/resultplots.h"

#include "nucdata/tables/nuclideaxes.h"
#include "nucdata/targetmaterial.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "transport/captions.h"

#include <algorithm>

const std::vector<const char*> ChannelValueNames = {"S parent", "S residue", "S evap ", "(So total) evap"};
const std::vector<const char*> ChannelDenominatorNames = {"S parent", "Si total", "Sr total", "So total"};

namespace {

Plot MakePlot(PlotKind kind, const std::string& title, const EvaporationCaption& caption)
{
    Plot plot{kind, title};
    std::ranges::copy(caption.lines, plot.lines);
    plot.maximised = true;
    return plot;
}

MapCell CellOf(int Z, int N, double value) { return {double(N), 0.5, double(Z), 0.5, value}; }

// The chart of nuclides that all maps are. Its axes enclose the cells, also those without a value, and the neighbours
// of the given nuclei.
Plot MakeChart(const std::string& title, std::vector<MapCell> cells, const char* unit, Scale colours,
               const EvaporationCaption& caption, std::initializer_list<Celement> enclosed)
{
    ValueRange x, y;
    const auto include = [&](double N, double Z, double margin) {
        for (double side : {-margin, margin}) x.Include(N + side), y.Include(Z + side);
    };
    for (const Celement& nucleus : enclosed) include(nucleus.GetN(), nucleus.GetZ(), 1);
    for (const MapCell& cell : cells) include(cell.x, cell.y, 0.5);

    Plot plot = MakePlot(PlotKind::Chart, title, caption);
    TMyPlot& pane = plot.AddPane({0, 1000, 900, 0});
    pane.unit = unit;
    pane.SetupAxes({"Neutrons (N)", {x.low - 0.5, x.high + 0.5}}, {"Protons (Z)", {y.low, y.high + 0.2}});
    pane.SetXMarker(0.5, caption.initial.GetN());
    pane.SetYMarker(0.5, caption.initial.GetZ());
    CellMap& map = pane.SetCellValues(std::move(cells), colours);
    map.BuildNuclideCells(Axis::N, Axis::Z);
    map.ToggleChartColouring();
    return plot;
}

TMyPlot& AddSpectra(Plot& plot, PanePlace place, const char* title, const char* abscissa, std::vector<Curve> curves,
                    bool symbols)
{
    ValueRange peaks;
    for (const Curve& curve : curves)
        if (const double peak = std::ranges::max(curve.y); peak > 0) peaks.Include(peak);
    if (peaks.IsEmpty()) peaks = {1, 1};
    peaks.low = std::max(peaks.low, 1e-9 * peaks.high);    // a cold nucleus breaks up once in 1e30 times
    const double highest_MeV = std::max(GetXRange(curves).high, 0.1);

    TMyPlot& pane = plot.AddPane(place);
    pane.title = title;
    pane.SetupAxes({abscissa, {-0.1, 1.05 * highest_MeV}},
                   {"d(CS)/d(E) [mb/MeV]", {0.0005 * peaks.low, peaks.high}, Scale::Log}, Headroom::Slight);
    pane.SetCurves(std::move(curves), {Legend::Box, true, CurveMethod::TwoPoints, symbols});
    return pane;
}

}    // namespace

EvaporationCaption::EvaporationCaption(const AblationTask& task, const InitialSetStatistics& set)
    : initial(task.initial)
{
    const EvaporationSettings& settings = Settings().evaporation;
    switch (task.mode) {
        case AblationMode::ExcitedNucleus:
            lines[0] = "EVAPORATION   -   Compound nucleus  " + initial.GetName(10);
            lines[1] = GetFusionText(task.lower_MeV, task.upper_MeV, std::max(task.crossSection_mb, 0.));
            break;
        case AblationMode::Fragmentation:
            lines[0] =
                "ABRASION-ABLATION   -   " + initial.GetName(10) + " + " + Trim(TargetMaterial().GetMainSymbol());
            lines[1] = GetExcitationMethodText(settings.excitationMethod, settings, true);
            break;
        case AblationMode::InitialSet:
            lines[0] = "File with initial set of excited nuclei   -   " +
                       ExtractFileName(Paths().evaporationInitialFile, true);
            lines[1] = Format("CStotal=%.3g;  Ntot=%d;  <Ex.Energy>=%.2fMeV;  <Z>=%.1f;  <N>=%.1f;  Zmax=%d;  Nmax=%d",
                              set.sum_mb, set.count, set.meanExcitation_MeV, set.meanZ, set.meanN, set.maxZ, set.maxN);
    }
    lines[2] = GetExcitationMethodText(7, settings, true);
}

Plot MakeEvaporationMap(EvaporationMap map, const ManagementAbrationAblation& run, const EvaporationCaption& caption)
{
    static constexpr struct {
        const char* title;
        bool isCrossSection;
        double (*of)(const AbraAbla&);
    } maps[] = {
        {"Final Evaporation Residue cross-sections (KovaFus)", true, [](const AbraAbla& n) { return n.residue; }},
        {"Temperature (from average excitation energy excluding break-up)", false,
         [](const AbraAbla& n) { return n.temperature; }},
        {"Average fission excitation energy", false, [](const AbraAbla& n) { return n.fissionExcitation; }},
        {"Fission channel cross-sections", true, [](const AbraAbla& n) { return n.decay[DecayChannel::Fission]; }},
        {"Break-up channel cross-sections", true, [](const AbraAbla& n) { return n.decay[DecayChannel::Breakup]; }}};
    const auto& [title, isCrossSection, of] = maps[static_cast<int>(map)];

    std::vector<MapCell> cells;
    for (const AbraAbla& nucleus : run.GetResults())
        if (of(nucleus) > 0) cells.push_back(CellOf(nucleus.GetZ(), nucleus.GetN(), of(nucleus)));
    return MakeChart(title, std::move(cells), isCrossSection ? "mb" : "MeV",
                     isCrossSection ? Scale::Log : Scale::Linear, caption, {caption.initial});
}

double DecayChannelSelection::GetValue(const AbraAbla& nucleus) const
{
    const double fed = nucleus.feeding[channel], stays = nucleus.residueFrom[channel];
    // In the table of decays the place of "Initial" belongs to the gamma rays.
    const double decays = channel == DecayChannel::Initial ? 0 : nucleus.decay[channel];
    const double values[] = {fed, stays, std::max(fed - stays, 0.), decays};
    const double totals[] = {fed, nucleus.incoming, nucleus.residue, nucleus.outgoing};
    if (!ratio) return values[value];
    return totals[denominator] < 1e-50 ? NoValue : values[value] / totals[denominator];
}

std::string DecayChannelSelection::GetText() const
{
    static constexpr const char* names[] = {"1n", "2n", "1p", "2p", "a", "d", "t", "3he", "Fis", "Brkup", "Initial CS"};
    std::string text =
        Format("Current mode:  %s  ->    [ %s ]", names[channel], Trim(ChannelValueNames[value]).c_str());
    if (ratio) AppendFormat(text, " / [ %s ]", ChannelDenominatorNames[denominator]);
    return text;
}

Plot MakeDecayChannelMap(const DecayChannelSelection& selection, const ManagementAbrationAblation& run,
                         const EvaporationCaption& caption)
{
    std::vector<MapCell> cells;
    for (const AbraAbla& nucleus : run.GetResults())
        cells.push_back(CellOf(nucleus.GetZ(), nucleus.GetN(), selection.GetValue(nucleus)));
    return MakeChart(selection.GetText(), std::move(cells), selection.ratio ? " " : "mb", Scale::Log, caption,
                     {caption.initial});
}

std::optional<Plot> MakeExcitationDistributionPlot(const ManagementAbrationAblation& run,
                                                   const EvaporationCaption& caption)
{
    const KeptDistributions* kept = run.GetKept();
    const AbraAbla* result = kept ? run.FindResult(kept->nucleus.GetZ(), kept->nucleus.GetN()) : nullptr;
    if (!result) return std::nullopt;

    std::vector<Curve> parents, channels, daughters, particles;
    const auto add = [](std::vector<Curve>& curves, const std::optional<distribution2>& source,
                        const std::string& name) {
        if (source) curves.emplace_back(*source, name);
    };
    const bool breakup = kept->sumWithBreakup.has_value();
    add(parents, breakup ? kept->sumWithBreakup : kept->sum, breakup ? "sum with breakup" : "sum");
    add(parents, kept->initial, "initial");
    add(channels, kept->sum, breakup ? "sum without breakup" : "sum");
    add(channels, kept->remainder, "remain");
    for (int i = 0; i <= DecayChannel::Breakup; ++i) {
        const std::string name = DecayChannelNames[i];
        add(parents, kept->parent[i], name + "-parent");
        add(channels, kept->channel[i], i == DecayChannel::Breakup ? name : name + "-channel");
        add(daughters, kept->daughter[i], name + "-daughter");
        add(particles, kept->particle[i], name + "-particle");
    }

    constexpr const char* excitation = "Excit.energy [MeV]";
    Plot plot = MakePlot(PlotKind::Curves, kept->nucleus.GetName(10) + " excitation distributions", caption);
    AddSpectra(plot, {0, 1000, 500, 500}, "Input parent distr.", excitation, std::move(parents), false);
    AddSpectra(plot, {0, 500, 500, 0}, "Channels in exc.nucleus", excitation, std::move(channels), true);
    AddSpectra(plot, {500, 1000, 1000, 500}, "Output daughter distr.", excitation, std::move(daughters), false)
        .SetXMarker(0.0001, 0);
    AddSpectra(plot, {500, 500, 1000, 0}, "Emitted particle energies", "Particle energy [MeV]", std::move(particles),
               true);

    // Between the lowest separation energy and the lowest barrier a nucleus can only tunnel.
    const double threshold = result->GetEnergyThreshold(true);
    const double separation = kept->decayThreshold_MeV < 0 ? kept->fissionBarrier_MeV : kept->decayThreshold_MeV;
    if (std::max(threshold, separation) < SCelement::NoThreshold)
        for (int i : {0, 1})
            plot.panes[i].SetXMarker(std::max(std::abs(threshold - separation) / 2, 0.001),
                                     (threshold + separation) / 2);
    return plot;
}

Plot MakePrefragmentPlot(const PrefragmentScan& scan, const Celement& fragment, const EvaporationCaption& caption)
{
    std::vector<MapCell> cells;
    for (const auto& [Z, N, crossSection_mb] : scan.sources) cells.push_back(CellOf(Z, N, crossSection_mb));
    Plot plot =
        MakeChart(Format("Initial Prefragments Plot for %s (%.2e mb)", fragment.GetName(10).c_str(), scan.sum_mb),
                  std::move(cells), "mb", Scale::Log, caption, {fragment, Projectile()});
    if (scan.stopped) plot.title += ", stopped";

    const std::vector<PrefragmentScan::Source> ranking = scan.GetRanking();
    AppendFormat(plot.lines[0], ": more probable %s(%.2e mb); <-dZ>=%.2f <-dN>=%.2f",
                 ranking.empty() ? "none" : Celement(ranking[0].Z, ranking[0].N).GetName(10).c_str(),
                 ranking.empty() ? 0 : ranking[0].crossSection_mb, scan.meanLostZ, scan.meanLostN);
    return plot;
}

std::vector<std::string> MakePrefragmentLog(const PrefragmentScan& scan, const Plot& plot)
{
    const std::string rule(32, '-');
    std::vector<std::string> lines = {plot.title, plot.lines[0], plot.lines[1], plot.lines[2],
                                      rule, " #  |  A  |  Z |  N |   CS,mb   |", rule};
    std::erase(lines, "");
    int rank = 0;
    for (const auto& [Z, N, crossSection_mb] : scan.GetRanking())
        lines.push_back(Format("%3d| %3d | %2d | %2d | %8.3e |", ++rank, Z + N, Z, N, crossSection_mb));
    lines.push_back(rule);
    return lines;
}
