#pragma once

#include "platform/paths.h"
#include "utilities/raytrace/intersections.h"
#include "utilities/raytrace/traces.h"
#include "utilities/tooldialog.h"

struct MoterPlotSettings {
    PhaseSpaceAxis x{0, 0}, y{0, 2};
    int raySelection = 0;               // 0 all, or one ray from 1
    double smoothingCoefficient = 1;    // cm
    bool modifyField = true;
};
MoterPlotSettings& RememberedMoterSettings();    // for the run of the program

// Shows the result files of the ray-tracing program that Paths() names. When the program was started on one of them
// it plots that at once, and may end with CloseProgram.
class TMoterPlotDlg : public ToolDialog {
public:
    static constexpr int CloseProgram = 7;    // as result
    enum {
        XCoordinate = 100,
        YCoordinate = 110,  // + coordinate
        XLocation = 120,
        YLocation,
        IntersectionFile,
        ViewIntersections,
        IntersectionName,
        LocationCount,
        IntersectionRays,
        PlotOne,
        PlotSix,
        TraceFile,
        ViewTrace,
        TraceName,
        PointCount,
        TraceRays,
        RaySelection,
        Modify,
        Smoothing,
        FieldPlots,
        TrajectoryPlots,
        DebugPlot,
        StartMoter,
        CloseAll
    };
    explicit TMoterPlotDlg(Host host, StartMode mode = StartMode::Plain);

private:
    QWidget* IntersectionBox();
    QWidget* AxisBox(const char* title, int first, int list, PhaseSpaceAxis& axis);
    QWidget* TraceBox();
    QToolButton* ViewButton(int id, const std::string& path);

    bool ChooseFile(const char* filter, std::string& path);
    void LoadIntersectionFile();
    void LoadTraceFile();
    void UpdateLabels();
    bool BuildRayCurves();    // false: stopped
    void CmPlotSix();
    void CmFieldPlots();
    void CmTrajectoryPlots();
    void changeEvent(QEvent* event) override;

    MoterPlotSettings& settings = RememberedMoterSettings();
    Array_MOTER_location intersections;    // both are empty while nothing is loaded
    MoterTrace trace;
    bool curvesStale = true;
    bool wasActive = false;
};
