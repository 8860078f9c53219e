#include "analysis/distributions/commands.h"

#include "analysis/distributions/debugplotdlg.h"
#include "beamline/blocks/block_optic.h"
#include "dialogs/models/crosssections/plotcsfile.h"
#include "nucdata/reglage.h"
#include "nucdata/tables/isotopemap.h"
#include "platform/files.h"
#include "platform/options.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "plots/showplot.h"
#include "plots/window/graph.h"
#include "studies/distributions/blockplot.h"
#include "studies/distributions/targetdepthplot.h"
#include "ui/attention.h"
#include "windows/choosers/choosenucleus.h"

namespace {

constexpr int FirstBlockPlot = 36301, PlacesPerMenu = 500, PlotOptions = 18900;

using Prepare = std::function<int(bool)>;

void ShowBlockPlot(Host host, const BlockPlotRequest& request)
{
    Plot plot = MakeBlockPlot(request, *host.user.Watch(request.block->GetName()));
    ShowPlot(host, std::move(plot));
}

void CmChargeStatePlot(Host host, BLOCK& block)
{
    bool anyArrives = true;
    std::optional<Plot> plot = MakeChargeStatePlot(block, *host.user.Watch(block.GetName()), &anyArrives);
    if (plot) ShowPlot(host, std::move(*plot));
    if (!anyArrives)
        host.user.Show(Box::Note, "Number of transmitted \n fragments is equal to 0", Attention);
}

void CmBlockDistributionPlot(Host host, const Prepare& prepareNuclei, BlockPlotKind kind, BLOCK* block)
{
    if (!block) return;
    if (kind == BlockPlotKind::ChargeStates) return CmChargeStatePlot(host, *block);
    if (prepareNuclei(Options().plotAllIsotopes) < 0) return;
    BlockPlotRequest request{kind, block};
    if (kind != BlockPlotKind::Debug) return ShowBlockPlot(host, request);

    if (!TDebugPlotDlg(host, request.abscissa, request.previous).exec()) return;
    if (request.abscissa == TDebugPlotDlg::FissionMode)
        return ShowBlockPlot(host, {BlockPlotKind::DebugFission, block});
    ShowBlockPlot(host, request);
    request.kind = BlockPlotKind::DebugDelta;
    if (TDebugPlotDlg::last->deltaPlots) ShowBlockPlot(host, request);
}

// The block that the plot options name for a selection plot; the user may correct them. Null when he does not. Where they
// name none of the line, nobody has chosen one, and a magnet serves.
BLOCK* FindSelectionBlock(Host host, const std::string& label, const char* plotName, BLOCK* magnet)
{
    for (;;) {
        BLOCK* const block = FindBlockByLabel(label);
        if (!block) return magnet;
        const bool usable =
            block->IsEnabled() && block->GetKind() > BlockKind::Stripper && block->GetKind() != BlockKind::Fit;
        if (usable) return block;
        if (CountTunedBlocks() < 1) return nullptr;
        const std::string caption = Format("Wrong default %s-plot name!", plotName);
        if (host.user.Show(Box::YesNoCancel, "Do You want to correct it?", caption) != Answer::Yes) return nullptr;
        host.commands.Run(PlotOptions);
    }
}

void CmFragmentsFromTarget(Host host)
{
    CurrentNucleus().Assign(SettingFragment());
    if (!ChooseNucleusCNSDialog(host, "Choose Fragment") || GetIsotopeCode(CurrentNucleus()) == 0) return;
    std::optional<TargetDepthPlots> plots = MakeTargetDepthPlots(Celement(CurrentNucleus()), &host.user);
    if (!plots) return;
    const std::string path = Paths().userDir + "contribution.txt";
    if (!WriteWholeFile(path, plots->contributions)) host.user.Show(Box::Error, TellWriteFailure(path), "Error!");
    if (plots->parents) {
        TGraph* const chart = ShowPlot(host, std::move(*plots->parents));
        chart->move(std::max(chart->x() - 30, 0), std::max(chart->y() - 50, 0));    // to look out behind the other
    }
    ShowPlot(host, std::move(plots->depth));    // last, so that it lies on top
}

void CmEvaporationCodeResultPlot(Host host, std::string& lastFile)
{
    const std::string start = lastFile.empty() ? Paths().userDir + "CrossSections" : lastFile;
    const std::string path = host.user.OpenName("PACE4 & GEMINI cross section files (*.cs4)|*.cs4", start);
    if (!path.empty()) PlotCSFile(host, lastFile = path);
}

}  // namespace

void BindDistributionCommands(Host host, std::function<int(bool)> prepareNuclei)
{
    Commands& commands = host.commands;
    commands.On(FirstBlockPlot, FirstBlockPlot + BlockPlotMenuCount * PlacesPerMenu - 1, [=](int id) {
        const auto [kind, place] = std::div(id - FirstBlockPlot, PlacesPerMenu);
        CmBlockDistributionPlot(host, prepareNuclei, BlockPlotKind(kind), FindMenuBlock(place));
    });
    const auto hasMagnet = [] { return FindFirstTuned() != nullptr; };
    commands.On(18883, [=] {
        CmBlockDistributionPlot(host, prepareNuclei, BlockPlotKind::Brho,
                                FindSelectionBlock(host, Settings().plots.brhoPlot, "Brho", FindFirstTuned()));
    }, hasMagnet);
    commands.On(18884, [=] {
        CmBlockDistributionPlot(host, prepareNuclei, BlockPlotKind::Wedge,
                                FindSelectionBlock(host, Settings().plots.wedgePlot, "Wedge", FindLastTuned()));
    }, [=] { return Options().mechanism != Mechanism::Isol && hasMagnet(); });
    commands.On(19006, [host] { CmFragmentsFromTarget(host); });
    commands.On(14756,
                [host, lastFile = std::make_shared<std::string>()] { CmEvaporationCodeResultPlot(host, *lastFile); });
}
