#include "utilities/isol/isolrun.h"

#include "nucdata/matter/range.h"
#include "platform/text.h"
#include "reactions/mechanismnames.h"

#include <algorithm>

std::string FindCatcherObstacle(const o_isol_catcher& setup)
{
    if (setup.place != o_isol_catcher::ProjectileStop && setup.crossSectionSource == o_isol_catcher::ExcitationFile &&
        !setup.excitationFunction)
        return "There is no excitation function.\nOpen a file, or take the built-in cross section.";
    double energy_MeVu = setup.projectile.energy_MeVu;
    for (int i = 0; i < o_isol_catcher::MaterialsBeforeTarget; ++i)
        if (setup.useMaterial[i])
            energy_MeVu = GetEnergyAfterMaterial(setup.projectile, energy_MeVu, setup.materials[i]);
    const double least_MeVu = setup.place == o_isol_catcher::ProjectileStop ? 0 : 0.1;
    return energy_MeVu > least_MeVu ? ""
                                    : "The beam stops before the target.\nCheck its energy and the materials #1-3.";
}

double CatcherSource::DrawScheme(TMyPlot& pane)
{
    const o_isol_catcher& setup = run.setup;
    std::vector<cPoint> ends = {{0, 0}};    // true and drawn z
    const auto advance = [&](double length_mm, double drawn_mm) {
        ends.push_back({ends.back().x + std::max(length_mm, 1e-9), ends.back().y + drawn_mm});    // the map must ascend
    };
    const auto addLayer = [&](int kind, const std::string& name, double length_mm, double radius_mm) {
        const double start = ends.back().y;
        advance(length_mm, std::max(length_mm, setup.minimumSize_mm));
        pane.blocks.emplace_back(kind, name, start, ends.back().y, -radius_mm, radius_mm);
    };
    const auto lengthOf = [](const Compound& layer) { return layer.GetThicknessInUnit(ThicknessUnit::Mm); };
    const auto addMaterials = [&](int first) {
        for (int i = first; i < first + o_isol_catcher::MaterialsBeforeTarget; ++i)
            if (setup.useMaterial[i] && setup.materials[i].GetEntry3() > 0)
                addLayer(5, std::to_string(i + 1), lengthOf(setup.materials[i]), setup.targetRadius_mm);
    };

    advance(setup.sourceToTarget_mm, setup.sourceToTarget_mm);
    addMaterials(0);
    addLayer(8, "T", lengthOf(setup.target), setup.targetRadius_mm);
    const BlockPlotPosition target = pane.blocks.back();
    pane.SetXMarker((target.x2 - target.x1) / 2, (target.x1 + target.x2) / 2);
    addMaterials(o_isol_catcher::MaterialsBeforeTarget);
    advance(setup.targetToCatcher_mm, setup.targetToCatcher_mm);
    for (int m = 0; m < 7; ++m)
        addLayer(12, {"CATCHER"[m]}, lengthOf(setup.catcher) / 7,
                 std::lerp(setup.catcherRadius1_mm, setup.catcherRadius2_mm, (m + 0.5) / 7));

    distribution2& map = run.zMap.emplace(0, 1, static_cast<int>(ends.size()) - 1);
    for (int i = 0; i <= map.GetLastIndex(); ++i) map.SetXY(i, ends[i].x, ends[i].y);
    map.UpdateLimits();
    return ends.back().y;
}

Plot CatcherSource::MakePlot()
{
    const o_isol_catcher& setup = run.setup;
    constexpr const char* titles[] = {"Reaction place", "Fragment stopping place", "Projectile stopping place"};
    constexpr const char* yTitles[] = {"R(XY) [mm]", "R(XYZ) [mm]", "X  [mm]", "Y  [mm]", "Y  [mm]"};
    Plot plot{PlotKind::MonteCarloIsol, titles[setup.place]};
    TMyPlot& pane = plot.AddPane({0, 1000, 900, 0});
    pane.content.emplace<CountGrid>();

    const char* xTitle = "X  [mm]";
    if (setup.view != o_isol_catcher::XAndY) {
        xTitle = setup.minimumSize_mm > 0 ? "Z* [mm]" : "Z  [mm]";
        const double stretch_mm = DrawScheme(pane) + 2 - run.xHigh;
        run.xHigh += stretch_mm;
        if (setup.view == o_isol_catcher::ZAndDistance) run.yHigh += stretch_mm;
    }
    pane.SetupAxes({xTitle, {run.xLow, run.xHigh}}, {yTitles[setup.view], {run.yLow, run.yHigh}});
    pane.SetYMarker(1e-5, 0);

    plot.lines[0] = Format("Projectile: %s;   Fragment: %s;   Reaction: %s", setup.projectile.GetTitle().c_str(),
                           setup.fragment.GetName(10).c_str(), ReactionMechanismNames[setup.reaction]);
    plot.lines[1] = Format("Target : %s,  Radius : %.1f mm;  Source-Target distance: %.1f mm",
                           setup.target.GetTitle(3).c_str(), setup.targetRadius_mm, setup.sourceToTarget_mm);
    plot.lines[2] = Format("Catcher : %s,  Radius : %.1f-%.1f mm;  Target-Catcher distance: %.1f mm",
                           setup.catcher.GetTitle(3).c_str(), setup.catcherRadius1_mm, setup.catcherRadius2_mm,
                           setup.targetToCatcher_mm);
    plot.maximised = true;
    return plot;
}

bool CatcherSource::Run(int rays, CountGrid& grid)
{
    const bool more = PointSource::Run(rays, grid);
    run.UpdateRates();
    return more;
}

void CatcherSource::Restart()
{
    PointSource::Restart();
    run.Restart();
}

RateLine CatcherSource::GetEfficiencyLine() const
{
    return {Format("Eff:%8.3g%%", run.efficiency_percent), PlotColour::White};
}

std::vector<RateLine> CatcherSource::GetRates() const
{
    std::vector<RateLine> lines = PointSource::GetRates();
    lines.insert(lines.end(), {{"Fragment  rate", {2, 17, 108}, 1},
                               {Format("%8.3g pps", run.rate_pps), PlotColour::White, 1},
                               {"Survived", {91, 1, 31}, 1},
                               {Format("%8.3g %%", run.survived_percent), PlotColour::White, 1}});
    return lines;
}
