#include "utilities/raytrace/moterdlg.h"

#include "platform/files.h"
#include "platform/remainingtime.h"
#include "platform/text.h"
#include "platform/user.h"
#include "plots/showplot.h"
#include "ui/windowtools.h"
#include "windows/lists/listwin.h"

#include <QtWidgets>

constexpr int StartMoterCommand = 14758;

MoterPlotSettings& RememberedMoterSettings()
{
    static MoterPlotSettings settings;
    return settings;
}

static std::string IntersectionFileName() { return ExtractFileName(Paths().moterIntersectionFile, true); }
static std::string TraceFileName() { return ExtractFileName(Paths().moterTraceFile, true); }

// The bare extension stands for no file.
static bool IsNamed(const std::string& path)
{
    const std::string name = ExtractFileName(path, true);
    return !name.starts_with(".motsec") && !name.starts_with(".motrac");
}

TMoterPlotDlg::TMoterPlotDlg(Host host, StartMode mode) : ToolDialog(host, "Plot of MOTER calcualtion results")
{
    Arrange({{IntersectionBox(), TraceBox()}},
            {Action(StartMoter, "  M O T E R", "optics", [this] { commands.Run(StartMoterCommand); })},
            {QuitButton(), Action(CloseAll, "Close KOVA++", "exit", [this] { done(CloseProgram); })});
    if (IsNamed(Paths().moterTraceFile)) LoadTraceFile();
    if (IsNamed(Paths().moterIntersectionFile)) LoadIntersectionFile();

    const bool ofIntersections = mode == StartMode::Intersections && !intersections.locations.empty();
    const bool ofTraces = mode == StartMode::Traces && !trace.rays.empty();
    if (ofIntersections)
        settings.x.location = settings.y.location = static_cast<int>(intersections.locations.size()) - 1;
    Show(CloseAll, ofIntersections || ofTraces);
    UpdateLabels();
    RunLater(this, [=, this] {
        if (ofIntersections) CmPlotSix();
        if (!ofTraces) return;
        CmFieldPlots();
        CmTrajectoryPlots();
    });
}

// With the dialog the desktop brings the main window to the front, over the plots that the program was started for.
void TMoterPlotDlg::changeEvent(QEvent* event)
{
    if (event->type() == QEvent::ActivationChange && isActiveWindow() && !std::exchange(wasActive, true))
        for (QWidget* plot : GetModelessWindows(this)) plot->raise();
    ToolDialog::changeEvent(event);
}

QToolButton* TMoterPlotDlg::ViewButton(int id, const std::string& path)
{
    QToolButton* button = ToolButton(id, "text", "View the file");
    On(id, [this, &path] { ShowTextFile(Here(), path); });
    return button;
}

QWidget* TMoterPlotDlg::AxisBox(const char* title, int first, int list, PhaseSpaceAxis& axis)
{
    constexpr const char* units[] = {"cm", "mrad", "cm", "mrad", "cm", "%"};
    QList<Row> rows = Radios(first, {"X", "X '  (T)", "Y", "Y '  (P)", "Length", "dP/P"}, axis.coordinate);
    for (int k = 0; k < 6; ++k) rows[k] << units[k];
    return Group(title, rows << Row{List(list, {}, axis.location)});
}

QWidget* TMoterPlotDlg::IntersectionBox()
{
    const Act choose = [this] {
        if (ChooseFile("MOTER intersection files (*.motsec)|*.motsec", Paths().moterIntersectionFile))
            LoadIntersectionFile();
        else
            intersections = {};
        UpdateLabels();
    };
    const Act one = [this] {
        ShowPlot(Here(), MakePhaseSpacePlot(intersections, settings.x, settings.y, IntersectionFileName()));
    };
    return Group("Intersection 2D-plots (phase space)",
                 {{Beside({Action(IntersectionFile, "MOTER intersection file", "open", choose),
                           ViewButton(ViewIntersections, Paths().moterIntersectionFile), Figure(IntersectionName)})},
                  {Beside({"Locations =", Figure(LocationCount), "Rays =", Figure(IntersectionRays)})},
                  {AxisBox("X-coordinate", XCoordinate, XLocation, settings.x),
                   AxisBox("Y-coordinate", YCoordinate, YLocation, settings.y),
                   "1.  X  vs  X '\n2.  Y  vs  Y '\n3.  X  vs  dP/P\n4.  X ' vs  dP/P\n5.  X  vs  Y\n6.  X  vs  L"},
                  {DefaultAction(PlotOne, "Plot [1]", "plot2d", one), Gap(),
                   Action(PlotSix, "Plot [6]", "plot2d", [this] { CmPlotSix(); })}});
}

QWidget* TMoterPlotDlg::TraceBox()
{
    const Act choose = [this] {
        if (ChooseFile("MOTER trace files (*.motrace)|*.motrace", Paths().moterTraceFile)) LoadTraceFile();
        else trace = {};
        UpdateLabels();
    };
    const Act modified = [this] {
        settings.smoothingCoefficient = std::clamp(settings.smoothingCoefficient, 0.0, 10.0);
        curvesStale = true;
        Enable(Smoothing, settings.modifyField);
    };
    const Act debug = [this] { ShowPlot(Here(), MakeDebugTracePlot(trace, settings.raySelection, TraceFileName())); };
    return Group(
        "RayTrace 1D-plots",
        {{Beside({Action(TraceFile, "MOTER trace file", "open", choose), ViewButton(ViewTrace, Paths().moterTraceFile),
                  Figure(TraceName)})},
         {Beside({"Points per ray =", Figure(PointCount), "Rays =", Figure(TraceRays)})},
         {Beside({"Rays to plot =", List(RaySelection, {}, settings.raySelection)})},
         {Switch(Modify, "Modify Bi distributions in order to produce dBi /dZ plots", settings.modifyField, modified)},
         {Beside({"coefficinet =", NumberCell(Smoothing, Real, "%.4f", settings.smoothingCoefficient, modified),
                  "0  ..  10 cm"})},
         {Beside({Action(FieldPlots, "Field Plots", "plot", Checked([this] { CmFieldPlots(); })),
                  Action(TrajectoryPlots, "Trajectory Plots", "plot", Checked([this] { CmTrajectoryPlots(); })),
                  Action(DebugPlot, "Plot (Debug)", "plot", debug)})}});
}

bool TMoterPlotDlg::ChooseFile(const char* filter, std::string& path)
{
    const std::string chosen = user.OpenName(filter, IsNamed(path) ? path : Paths().moterDir);
    if (!chosen.empty()) path = chosen;
    return !chosen.empty();
}

void TMoterPlotDlg::LoadIntersectionFile()
{
    constexpr const char* reasons[] = {"No rays in the file!", "Couldn't open file", "Wrong file format (integer part)",
                                       "Wrong file format (real part)", "STL allocation error"};
    if (const int code = intersections.ReadFile(Paths().moterIntersectionFile); code < 1) {
        intersections = {};
        user.Show(Box::Error, IntersectionFileName(), reasons[-code]);
        return;
    }
    for (PhaseSpaceAxis* axis : {&settings.x, &settings.y})
        axis->location = std::min(axis->location, static_cast<int>(intersections.locations.size()) - 1);
}

void TMoterPlotDlg::LoadTraceFile()
{
    curvesStale = true;
    if (const int code = trace.ReadTraceFile(Paths().moterTraceFile); code < 1) {
        trace = {};
        user.Show(Box::Error, TraceFileName(), code == -1 ? "Couldn't open file" : "No rays in the file!");
        return;
    }
    settings.raySelection = std::min(settings.raySelection, static_cast<int>(trace.rays.size()));
}

void TMoterPlotDlg::UpdateLabels()
{
    std::vector<std::string> locations, rays;
    for (const MOTER_location& location : intersections.locations)
        locations.push_back(Format("location %d", location.number));
    if (!trace.rays.empty()) rays.push_back("== ALL ==");
    for (const MOTER_TraceRay& ray : trace.rays) rays.push_back(Format("ray # %d", ray.rayNumber));
    SetLines(XLocation, locations);
    SetLines(YLocation, locations);
    SetLines(RaySelection, rays);
    FillCells();

    const bool hasPoints = !locations.empty(), hasRays = !rays.empty();
    SetText(IntersectionName, hasPoints ? IntersectionFileName() : " ");
    SetText(LocationCount, hasPoints ? std::to_string(locations.size()) : " ");
    SetText(IntersectionRays, hasPoints ? std::to_string(intersections.GetRayCount()) : " ");
    SetText(TraceName, hasRays ? TraceFileName() : " ");
    SetText(PointCount, hasRays ? std::to_string(trace.GetMostPoints()) : " ");
    SetText(TraceRays, hasRays ? std::to_string(trace.rays.size()) : " ");
    for (const int id : {PlotOne, PlotSix, ViewIntersections, XLocation, YLocation}) Enable(id, hasPoints);
    for (const int id : {FieldPlots, TrajectoryPlots, DebugPlot, ViewTrace, RaySelection}) Enable(id, hasRays);
    Enable(Smoothing, settings.modifyField);
}

bool TMoterPlotDlg::BuildRayCurves()
{
    if (!curvesStale) return true;
    const auto gauge = user.Watch("MOTER distributions");
    gauge->Report(0, "Initialization");
    RemainingTime progress(gauge.get(), std::ssize(trace.rays));
    for (long i = 0; i < std::ssize(trace.rays); ++i) {
        if (!progress.GoOn(i)) return false;
        trace.rays[i].BuildCurves(settings.modifyField, settings.smoothingCoefficient);
    }
    curvesStale = false;
    return true;
}

void TMoterPlotDlg::CmPlotSix()
{
    ShowPlot(Here(),
             MakeSixPhaseSpacePlots(intersections, settings.x.location, settings.y.location, IntersectionFileName()));
}

void TMoterPlotDlg::CmFieldPlots()
{
    if (BuildRayCurves())
        ShowPlot(Here(), MakeFieldPlots(trace, settings.raySelection, TraceFileName(), settings.modifyField,
                                        settings.smoothingCoefficient));
}

void TMoterPlotDlg::CmTrajectoryPlots()
{
    if (BuildRayCurves()) ShowPlot(Here(), MakeTrajectoryPlots(trace, settings.raySelection, TraceFileName()));
}
