#include "analysis/optics/commands.h"

#include "analysis/optics/opticsfitdlg.h"
#include "dialogs/optics/matrix/blockopticmatrixdlg.h"
#include "nucdata/reglage.h"
#include "plots/dialogs/matrixenvelopedlg.h"
#include "plots/showplot.h"
#include "studies/optics/opticsplots.h"
#include "studies/optics/opticsreports.h"
#include "transport/chargestates.h"
#include "windows/choosers/choosenucleus.h"
#include "windows/lists/listwin.h"

namespace {

void CmEnvelopePlot(Host host)
{
    if (Options().mechanism == Mechanism::Isol) TakeChargesOfLine(CurrentNucleus());    // a source sends others too
    else CurrentNucleus() = SettingFragment();
    if (!ChooseNucleusDialog(host, "Choose nucleus")) return;
    const Creglage chosen = CurrentNucleus();
    ShowPlot(host, MakeEnvelopePlot(chosen));
}

void UpdateMaps(Host host, MapReport (*update)(const std::string&))
{
    const MapReport report = update(host.parent ? host.parent->window()->windowTitle().toStdString() : " ");
    host.commands.Run(CheckRates);
    host.commands.Run(RefreshMechanism);
    ShowMapReport(host, report);
}

}  // namespace

void CmMatrixElementsPlot(Host host)
{
    if (TMatrixEnvelopeDlg(host).exec()) ShowPlot(host, MakeMatrixElementsPlot());
}

void BindLineOpticsCommands(Host host, std::function<std::string()> documentName)
{
    Commands& commands = host.commands;
    commands.On(18885, [=] { CmEnvelopePlot(host); });
    commands.On(18882, [=] { CmMatrixElementsPlot(host); });
    commands.On(18880, [=] { ShowPlot(host, MakeBeamSigmasPlot(BeamSet::Primary)); });
    commands.On(18879, [=] { ShowPlot(host, MakeBeamSigmasPlot(BeamSet::Optimization)); });
    commands.On(18881, [=] { ShowMapReport(host, ListMatrixElements(documentName())); });
    commands.On(28880, [=] { ShowMapReport(host, ListQuadsAndDipoles(documentName()))->showMaximized(); });
    commands.On(19903, [=] { UpdateMaps(host, UploadCosyLinks); });
    commands.On(19904, [=] { UpdateMaps(host, RecalculateEBlocks); });
    commands.On(19905, [=] { TOpticsFitDlg(host, documentName()).exec(); });
}
