#include "analysis/stopping/commands.h"

#include "analysis/choice/blockchoicedlg.h"
#include "beamline/blocks/block_compound.h"
#include "platform/files.h"
#include "platform/options.h"
#include "platform/paths.h"
#include "plots/showplot.h"
#include "studies/stopping/chargeplots.h"
#include "studies/stopping/gammaspectrum.h"
#include "studies/stopping/rangeplot.h"
#include "transport/gammalines.h"
#include "transport/isomerplotfilter.h"
#include "transport/registry.h"
#include "windows/choosers/choosenucleus.h"
#include "windows/lists/listwin.h"

namespace {

void CmRangeDistributionPlot(Host host, const std::function<int(bool)>& prepareNuclei)
{
    BLOCK* block = nullptr;
    if (!TInputNumberDlg(host, block).exec()) return;
    if (block == &Blocks().Target()) {
        host.user.Show(Box::Note, "There is no material block behind the stripper", "Range distributions");
        return;
    }
    const int count = prepareNuclei(Options().plotAllIsotopes);
    if (count < 1) return;
    std::optional<Plot> plot =
        MakeRangeDistributionPlot(static_cast<BLOCK_Compound&>(*block), count, *host.user.Watch("Range distributions"));
    if (plot) ShowPlot(host, std::move(*plot));
}

void PlotCharges(Host host, Plot (*make)(const BLOCK_Compound&, const Creglage&))
{
    BLOCK* chosen = nullptr;
    if (!TInputAfterMaterialDlg(host, chosen).exec()) return;
    const auto& block = static_cast<const BLOCK_Compound&>(*chosen);
    if (!(block.material.GetThickness() > 0))
        host.user.Show(Box::Note, "Thickness of selected \nmaterial is equal to 0!", "Charge states plot");
    CurrentNucleus().Assign(SettingFragment());
    if (ChooseNucleusDialog(host, "Choose Fragment <Charge State Plot>")) ShowPlot(host, make(block, CurrentNucleus()));
}

void CmIsomericGammaPlot(Host host)
{
    const std::optional<Creglage> only = std::exchange(IsomerPlotFilter(), {});
    ShowPlot(host, MakeIsomericGammaPlot(only ? &*only : nullptr));
}

void CmIsomericGammaFile(Host host, const std::string& document)
{
    std::string& file = Paths().isomerGammaFile;
    if (!document.empty()) file = ExtractFileName(document) + ".gamma";
    const std::string path =
        host.user.SaveName("Gamma results files (*.gamma)|*.gamma", AbsolutePath(file, Paths().userDir + "files"));
    if (path.empty()) return;
    file = path;
    if (WriteWholeFile(path, FormatGammaTable(ListGammaLines()))) ShowTextFile(host, path);
    else host.user.Show(Box::Error, TellWriteFailure(path), "Error!");
}

}  // namespace

void BindStoppingPlots(Host host, std::function<int(bool)> prepareNuclei, std::function<std::string()> documentName)
{
    Commands& commands = host.commands;
    commands.On(18888, [=] { CmRangeDistributionPlot(host, prepareNuclei); });
    commands.On(18889, [=] { PlotCharges(host, MakeChargeDistributionPlot); });
    commands.On(18904, [=] { PlotCharges(host, MakeAverageChargePlot); });
    const auto hasIsomers = [] { return !CalculatedNuclei().isomers.GetIsomers().empty(); };
    commands.On(18886, [=] { CmIsomericGammaPlot(host); }, hasIsomers);
    commands.On(18887, [=] { CmIsomericGammaFile(host, documentName()); }, hasIsomers);
}
