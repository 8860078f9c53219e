#include "plots/dialogs/contourdlg.h"

#include "platform/clock.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "windows/commentsdlg.h"
#include "windows/lists/listwin.h"

#include <QtWidgets>

static constexpr char Filter[] = "Contour files (*.contour)|*.contour";

TPlotContourDlg::TPlotContourDlg(Host host, Plot& plot, std::function<void()> redraw)
    : Dialog(host, "Contour dialog"), title(plot.title), pane(plot.panes.front()), redraw(std::move(redraw))
{
    Arrange({{Label(State)},
             {Beside({"Number of points in contour =", Label(PointCount)})},
             {Label(FileName)},
             {Button(Create, "Create new contour", "contour")},
             {Button(Delete, "Delete from memory", "erase")},
             {Button(Load, "Load from file", "open")},
             {Button(Save, "Save", "save")},
             {Button(View, "View contour contents", "text")}}, QDialogButtonBox::Close);
    SetText(Cancel, "Quit");
    On(Create, [this] { accept(); });
    On(Delete, [this] {
        pane.gate.reset();
        UpdateStatus();
    });
    On(Load, &TPlotContourDlg::CmLoad);
    On(Save, &TPlotContourDlg::CmSave);
    On(View, &TPlotContourDlg::CmView);
    UpdateStatus();
}

// Files and lists hold the numbers of the axes: channels, where these show them, as the acquisition does.
static cPoint ToNumbers(const PlotAxes& axes, cPoint point)
{
    const Calibration *const x = axes.x.GetChannels(), *const y = axes.y.GetChannels();
    return {x ? x->ToChannel(point.x) : point.x, y ? y->ToChannel(point.y) : point.y};
}

static cPoint FromNumbers(const PlotAxes& axes, cPoint point)
{
    const Calibration *const x = axes.x.GetChannels(), *const y = axes.y.GetChannels();
    return {x ? x->ToValue(point.x) : point.x, y ? y->ToValue(point.y) : point.y};
}

static std::string NameLine(const Contour& gate) { return "File:  \"" + gate.GetName() + '"'; }

void TPlotContourDlg::UpdateStatus()
{
    const bool named = pane.gate && !pane.gate->GetName().empty();
    for (int id : {Delete, Save, View}) Enable(id, pane.gate.has_value());
    SetText(State, !pane.gate ? "No contour in memory"
                   : named    ? "Contour in memory"
                              : "There is a nosaved contour in memory");
    SetText(PointCount, std::to_string(pane.gate ? pane.gate->GetCount() : 0));
    SetText(FileName, named ? NameLine(*pane.gate) : "");
    Show(FileName, named);
    redraw();
}

void TPlotContourDlg::BuildHeader()
{
    if (!pane.gate->GetName().empty()) return;
    const TimeStamp now = GetTimeStamp();
    comment = Format(
        "%02d-%02d-%4d %02d:%02d:%02d   Version %s\r\nPlot name : %s\r\nX-axis: %s\r\nY-axis: %s\r\n"
        "Number of points: %d",
        now.day, now.month, now.year, now.hour, now.minute, now.second, ProgramVersion, title.c_str(),
        pane.axes.x.title.c_str(), pane.axes.y.title.c_str(), pane.gate->GetCount());
}

void TPlotContourDlg::CmLoad()
{
    const std::string path = user.OpenName(Filter, Paths().spectraDir);
    if (path.empty()) return;
    std::string text = " ";
    std::optional<Contour> gate = Contour::Read(path, &text);
    if (!gate) return void(user.Show(Box::Error, "error: open file", ExtractFileName(path, true)));
    gate->MovePoints([this](cPoint point) { return FromNumbers(pane.axes, point); });
    pane.gate = std::move(gate);
    pane.ComputeContourStats();
    comment = text;
    UpdateStatus();
}

void TPlotContourDlg::CmSave()
{
    const std::string path = user.SaveName(Filter, Paths().spectraDir);
    if (path.empty()) return;
    BuildHeader();
    if (!TCommentsDlg(Here(), comment, TCommentsDlg::LongText).exec()) return;
    Contour written = *pane.gate;
    written.MovePoints([this](cPoint point) { return ToNumbers(pane.axes, point); });
    if (written.Write(path, comment)) pane.gate->SetName(written.GetName());
    else user.Show(Box::Error, "error: open file", ExtractFileName(path, true));
    UpdateStatus();
}

void TPlotContourDlg::CmView()
{
    BuildHeader();
    auto* list = new TListWin(Here(), "Contour contents");
    const std::string rule(48, '=');
    if (!pane.gate->GetName().empty()) {
        list->AddLine(NameLine(*pane.gate));
        list->AddLine(rule);
    }
    for (LineReader lines(comment); lines.Next();) list->AddLine(lines.line);
    list->AddLine(rule);
    for (int number = 0; const cPoint& point : pane.gate->GetPoints()) {
        const auto [x, y] = ToNumbers(pane.axes, point);
        list->AddLine(Format("%-2d:  %-10.5g %-10.5g", ++number, x, y));
    }
}
