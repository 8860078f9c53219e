// The commands of a plot window that make pages, files, lists and further windows.

#include "platform/files.h"
#include "platform/paths.h"
#include "plotdata/measure/curvestatistics.h"
#include "plotdata/measure/tables.h"
#include "plots/dialogs/projectiondlg.h"
#include "plots/dialogs/scaledlgs.h"
#include "plots/window/canvas.h"
#include "plots/window/graph.h"
#include "spectra/files/spectrumfile.h"
#include "windows/lists/listwin.h"

#include <QPrinter>

void TGraph::BindOutputCommands()
{
    const auto choosable = [this] { return !plot.panes.empty() && plot.panes.size() <= TChoicePlotDlg::MostPanes; };

    tools.On(PrintPage, [this] { CmPrint(PagePart::Whole); });
    tools.On(PrintHalfPage, [this] { CmPrint(PagePart::UpperHalf); });
    tools.On(Help, [this] { user.OpenPage(HelpTopic(Help)); });
    tools.On(SaveTable, [this] { CmSaveTable(); }, choosable);
    tools.On(SavePeaks, [this] { CmSavePeaks(); }, [this] { return plot.kind == PlotKind::Peaks2D && FindPeaks(); });
    tools.On(SaveSpectrum, [this] { CmSaveSpectrum(); },
             [this] { return plot.panes.size() == 1 && (Shows<PeakMap>() || (Shows<CountGrid>() && !WaitsForRun())); });
    tools.On(ShowContributions, [this] { ShowTextFile(Here(), Paths().userDir + "contribution.txt"); });
    tools.On(FirstPane, FirstPane + 999, [this](int id) { CmOpenPane(id - FirstPane); },
             [this](int id) { return id - FirstPane < std::ssize(plot.panes); });

    tools.On(Statistics, [this] {
        const int pane = ChoosePane();
        if (pane < 0) return;
        ShowLines(Here(), "Statistics", MakeStatisticsLines(plot, pane));
    }, choosable);

    tools.On(Projections, [this] {
        Projection which = Projection::WindowX;
        if (!TProjectionDlg(Here(), which, plot.panes.front().gate.has_value()).exec()) return;
        if (std::optional<Plot> projection = MakeProjectionPlot(plot, which)) ShowPlot(Here(), std::move(*projection));
    }, [this] { return !WaitsForRun() && (Shows<CellMap>() || Shows<CountGrid>()); });
}

int TGraph::ChoosePane()
{
    int pane = 0;
    return plot.panes.size() < 2 || TChoicePlotDlg(Here(), plot, pane).exec() ? pane : -1;
}

// The plot lies across the sheet either way.
void TGraph::CmPrint(PagePart part)
{
    OnPaper(this, user, part == PagePart::Whole ? Sheet::Landscape : Sheet::Upright, [=, this](QPrinter& printer) {
        printer.setDocName(windowTitle());
        canvas->Print(printer, part);
    });
}

static bool Save(User& user, const std::string& path, const std::string& text)
{
    if (WriteWholeFile(path, text)) return true;
    user.Show(Box::Error, "Can't open file!", path);
    return false;
}

void TGraph::CmSaveTable()
{
    const int pane = ChoosePane();
    if (pane < 0) return;
    const std::string path = user.SaveName("Text files (*.txt)|*.txt|All files (*.*)|*.*", Paths().filesDir);
    if (!path.empty() && Save(user, path, WriteTable(plot, pane))) StoreFileDirectory(path);
}

void TGraph::CmSaveSpectrum()
{
    const auto* grid = std::get_if<CountGrid>(&plot.panes.front().content);
    if (!grid) return CmSaveTable();
    const char* filter = "2D: ZARL ASCII  (*.spa)|*.spa|2D: ASCII text  (*.txt)|*.txt|2D: ASCII text  (*.dat)|*.dat";
    const std::string path = user.SaveName(filter, Paths().spectraDir);
    if (path.empty()) return;
    const SpectrumWriting writing = WriteSpectrum(Spectrum(*grid), path);
    if (!writing.message.empty()) user.Show(writing.written ? Box::Note : Box::Error, writing.message, path);
}

bool TGraph::CmSavePeaks()
{
    PeakMap& map = *FindPeaks();
    if (!Save(user, map.fileName, WritePeakList(map))) return false;
    map.modified = false;
    return true;
}

void TGraph::CmOpenPane(int index)
{
    const TMyPlot& pane = plot.panes[index];
    Plot alone{plot.kind, pane.title.empty() ? plot.title : plot.title + ":  " + pane.title,
               {plot.lines[0], plot.lines[1], plot.lines[2]}, plot.blockLabel, plot.summary, {pane}};
    alone.panes.front().place = {};
    alone.panes.front().axes.ResetZoom();
    TGraph* graph = ShowPlot({parentWidget(), user, commands}, std::move(alone));
    graph->canvas->caption = canvas->caption;
    if (!tools.IsAllowed(PutOptimum)) return;
    // The optimum is known to this window only.
    const QPointer<TGraph> origin(this);
    graph->On(PutOptimum, [origin] { origin->tools.Run(PutOptimum); },
              [origin] { return origin && origin->tools.IsAllowed(PutOptimum); });
}
