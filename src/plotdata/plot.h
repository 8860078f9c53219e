#pragma once

// A plot is a value: a function computes it, a test or a fit reads it, a window shows it. It holds copies and no pointer
// into the experiment.
//
//     Plot plot{PlotKind::EnergyLoss, "Range of " + ion.GetName(10)};
//     TMyPlot& pane = plot.AddPane();
//     pane.SetupAxes({"Energy (MeV/u)", {0, 1000}}, {"Range (mm)", GetYRange(curves)}, Headroom::Wide);
//     pane.SetCurves(std::move(curves));
//
// In all texts "$" encloses what is raised and "~" what is lowered.

#include "platform/novalue.h"
#include "plotdata/axes.h"
#include "plotdata/contents/cellmap.h"
#include "plotdata/contents/countgrid.h"
#include "plotdata/contents/curveset.h"
#include "plotdata/contents/peakmap.h"
#include "plotdata/contour.h"
#include "plotdata/grid.h"

#include <deque>
#include <variant>

// Chooses the tool buttons of the window.
enum class PlotKind {
    Curves = 1, OptimalTarget = 2, FragmentsFromTarget = 3,
    Spectrum2D = 4, Spectrum1D = 5, Peaks2D = 6, Peaks1D = 7,
    EnergyLoss = 8,    // curves whose axes can both be logarithmic
    Identification = 20,
    Chart = 25, ClassChart = 35,
    MonteCarloFission = 26, MonteCarloIsol = 27, MonteCarloTransmission = 28, MonteCarloDeposition = 29,
    MonteCarloEnvelope = 30
};
constexpr bool IsMonteCarlo(PlotKind kind)
{
    return kind == PlotKind::Identification || (kind >= PlotKind::MonteCarloFission && kind <= PlotKind::MonteCarloEnvelope);
}

// In thousandths of the window, y upward. Maps take the room that is left free at their right for legend and readout.
struct PanePlace {
    double left = 0, top = 1000, right = 1000, bottom = 0;
};

// A block of the line as a band behind the curves.
struct BlockPlotPosition {
    static constexpr int Multipole = 18;
    // kind: the BlockKind as a number, or Multipole. y of NoValue: to the edge of the frame. Both pairs are put in order.
    BlockPlotPosition(int kind, std::string name, double x1, double x2, double y1 = NoValue, double y2 = NoValue);
    // A block of the ray-tracing program, by its kind there; without a half aperture over the whole height.
    static BlockPlotPosition OfTracedBlock(int tracedKind, std::string name, double start, double end,
                                           double halfAperture = 0);
    int kind;
    std::string name;
    double x1, x2, y1, y2;
};

// Two lines, at centre -+ half width; none while the half width is 0.
struct MarkerBand {
    double halfWidth = 0, centre = 0;
};

// One pane.
class TMyPlot {
public:
    void SetupAxes(AxisScale x, AxisScale y, Headroom = Headroom::None);

    CurveSet& SetCurves(std::vector<Curve>, CurveStyle = {});    // leaves out those without a positive weight
    CurveSet& SetSingleCurve(Curve, CurveStyle = {});            // drawn as the setting fragment
    CellMap& SetCellValues(std::vector<MapCell>, Scale colours);    // leaves out NoValue, finds the colour levels
    void SetXMarker(double halfWidth, double centre) { xMarker = {halfWidth, centre}; }
    void SetYMarker(double halfWidth, double centre) { yMarker = {halfWidth, centre}; }

    void ScaleYMax(double factor);    // of the home view
    void SwapAxes();                  // content, gate and markers go along
    void ToggleLogScale();            // the y axis of curves and rays, the colours of a map
    void ToggleColour();
    void ComputeContourStats();       // of a closed gate; the window does it when it opens

    bool IsEmpty() const;    // no point, cell or peak; a grid still waits for its counts
    // Null where the content has none.
    const PeakMap* FindPeaks() const;
    PeakMap* FindPeaks();
    const ColourScale* FindColourScale() const;
    ColourScale* FindColourScale();

    std::variant<CurveSet, CellMap, PeakMap, CountGrid> content;
    PanePlace place;
    std::string title, unit = "mb";
    PlotAxes axes;
    MarkerBand xMarker, yMarker;
    std::vector<BlockPlotPosition> blocks;
    std::optional<Contour> gate;
    bool visible = true;
    bool grids = true, slits = true;    // grid lines and marker bands are drawn
    int lineThickness = 0;              // 1 to 9; 0: the window takes the user's last choice
};

// Which charge states and reactions a plot shows, as the options were when it was made.
struct OptionSummary {
    // summed: false for a plot that cannot add them up, whatever the options ask.
    static OptionSummary FromOptions(bool summed = true);
    std::string charges, reactions;
};

struct Plot {
    TMyPlot& AddPane(PanePlace place = {});

    PlotKind kind = PlotKind::Curves;
    std::string title = "Plot", lines[3] = {};
    std::string blockLabel = {};    // name of the block that the yields belong to, without quotes
    std::optional<OptionSummary> summary = {};
    std::deque<TMyPlot> panes = {};
    bool maximised = false;
    bool wide = false;              // the window is as wide as the screen
};
