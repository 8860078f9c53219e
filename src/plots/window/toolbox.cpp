// The buttons and the menu of a plot window.

#include "plots/window/graph.h"
#include "ui/icons.h"

#include <QtWidgets>

namespace {

using enum PlotKind;
using Kinds = std::vector<PlotKind>;

Kinds operator+(Kinds a, const Kinds& b)
{
    a.insert(a.end(), b.begin(), b.end());
    return a;
}

struct Tool {
    int id;
    const char* icon;
    const char* hint;
    Kinds kinds;
};

std::vector<Tool> ListTools()
{
    const Kinds curves{Curves, OptimalTarget, FragmentsFromTarget, Spectrum1D, Peaks1D, EnergyLoss};
    const Kinds peaks{Peaks2D, Identification}, charts{Chart, ClassChart};
    const Kinds clouds{MonteCarloFission, MonteCarloIsol, MonteCarloTransmission},
        tracks{MonteCarloDeposition, MonteCarloEnvelope};
    const Kinds binned = Kinds{Spectrum2D, Identification} + charts + clouds + tracks;
    const Kinds all = curves + binned + Kinds{Peaks2D};
    return {
        {TGraph::PrintPage, "print", "Print whole page, portrait", all},
        {TGraph::PrintHalfPage, "printhalf", "Print half page, landscape", all},
        {TGraph::ReverseX, "invertx", "Invert X-axis", curves + peaks + clouds + Kinds{Spectrum2D}},
        {TGraph::AxisLimits, "axes", "Change axis scales", all},
        {TGraph::Colours, "colours", "Make different colors",
         curves + peaks + clouds + tracks + Kinds{Spectrum2D, Chart}},
        {TGraph::LogScale, "logscale", "Log/Lin scale", curves + Kinds{Spectrum2D, Chart, MonteCarloDeposition}},
        {TGraph::Methods, "methods",
         "choose a method to draw the plot: simple, interpolation(2or 3 points), cubic spline", curves},
        {TGraph::Legends, "legend", "Make a legend", curves},
        {TGraph::SaveTable, "save", "Save X-axis and plots to TXT-file", curves + charts + Kinds{MonteCarloEnvelope}},
        {TGraph::PutOptimum, "tune", "Put Optimal parameters to config", {OptimalTarget}},
        {TGraph::ShowContributions, "text", "Read file 'contribution.txt' from disk", {FragmentsFromTarget}},
        {TGraph::Statistics,
         "statistics",
         "Get distribution statistics: mean, deviation, maximum, area",
         {Curves, EnergyLoss}},
        {TGraph::FillPeaks, "circles", "Fill Circles", peaks},
        {TGraph::Identification, "identification", "Identification", peaks + charts},
        {TGraph::SwapAxes, "swapaxes", "Interchange X-axis and Y-axis", Kinds{Identification} + charts + clouds},
        {TGraph::Rings, "sigmas", "Choose an ellipse width as number of sigmas", peaks},
        {TGraph::SavePeaks, "save", "Save peak charateristic changes to file", {Peaks2D}},
        {TGraph::Gate, "contour", "Contour", binned},
        {TGraph::Projections, "projection", "Projection", binned},
        {TGraph::SaveSpectrum, "savespectrum", "Save as a 2D spectrum", Kinds{Identification} + clouds + tracks},
        {TGraph::MonteCarloStatistics, "raypercent", "Monte Carlo transmission statistics by blocks",
         tracks + Kinds{MonteCarloTransmission}},
        {TGraph::Calibrations, "calibration", "Calibrations", {Identification}},
        {TGraph::IsomerRates, "gamma", "Fragment/Isomer", {Identification}},
        {TGraph::ZScale, "zscale", "Edit Z-scale", peaks + Kinds{Spectrum2D}},
        {TGraph::SizedCells, "sizedcells", "Make Different Size Rectangles plot", charts},
        {TGraph::ChartBackground, "pen", "TOI background options", charts},
        {TGraph::Unzoom, "unzoom", "Restore original view", all},
        {TGraph::LargerText, "largertext", "Larger text", all},
        {TGraph::SmallerText, "smallertext", "Smaller text", all},
        {TGraph::Help, "help", "Help for Plot-Window", all},
        {TGraph::Identification, "identification", "Identification", {MonteCarloTransmission}}};
}

}    // namespace

void TGraph::CreateToolBox()
{
    toolBox = new QToolBar(this);
    toolBox->setMovable(false);
    toolBox->setIconSize({20, 20});
    toolBox->setContextMenuPolicy(Qt::PreventContextMenu);
    addToolBar(Qt::LeftToolBarArea, toolBox);
    setContextMenuPolicy(Qt::NoContextMenu);
    for (const auto& [id, icon, hint, kinds] : ListTools()) {
        if (std::ranges::count(kinds, plot.kind) == 0 || (id == IsomerRates && !tools.IsAllowed(id))) continue;
        QAction* action = tools.Action(id, hint);
        action->setIcon(Icon(icon));
        toolBox->addAction(action);
    }
    FillMenu(*menuBar()->addMenu("&Graphic Tools"), tools,
             {{LogScale, "Log/Lin scale"}, {PrintPage, "Print whole page, portrait"},
              {PrintHalfPage, "Print half page, landscape"}, {ReverseX, "Invert X-axis"}, {FillPeaks, "Fill Circles"},
              {Identification, "Identification"}, {PutOptimum, "Put Optimal parameters to config"},
              {Colours, "Make different colors"}, {Legends, "Make a legend"}, {SmoothMap, "Realistic Picture"}});
}

std::vector<int> TGraph::GetButtons() const
{
    std::vector<int> ids;
    for (const QAction* action : toolBox->actions()) ids.push_back(tools.NumberOf(action));
    return ids;
}

void TGraph::ShowIdentButton(bool shown)
{
    QAction* const action = tools.Action(Identification);
    shown ? toolBox->addAction(action) : toolBox->removeAction(action);
}
