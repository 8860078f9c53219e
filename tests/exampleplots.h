#pragma once

#include "nucdata/tables/isotopemap.h"
#include "nucdata/tables/nuclideaxes.h"
#include "platform/text.h"
#include "plotdata/plot.h"

#include <random>

// A made-up plot of each content, for tests, timings and the gallery.

inline double Bell(double x, double centre, double sigma)
{
    return std::exp(-(x - centre) * (x - centre) / (2 * sigma * sigma));
}

inline Curve BellCurve(const std::vector<double>& grid, double centre, double sigma, double weight = 1,
                       std::string legend = " ")
{
    Curve curve(std::move(legend));
    curve.weight = weight;
    for (double x : grid) curve.Add(x, Bell(x, centre, sigma));
    return curve;
}

inline Plot TitledPlot(PlotKind kind, std::string title)
{
    return {kind,
            std::move(title),
            {"$48$Ca (140.0 MeV/u) + Be (1400 mg/cm$2$); Settings on $42$S; Config: DSWDMMM",
             "dp/p=5.07%; Wedges: Al (300 mg/cm$2$); Brho(Tm): 4.1713, 4.1713, 4.0219, 4.0219"}};
}

inline Plot ExampleCurves(int count = 30, int panes = 1)
{
    Plot plot = TitledPlot(PlotKind::Curves, "Distributions at the focal plane");
    plot.summary = OptionSummary{"all charge states separ.", "Projectile Fragmentation"};
    plot.blockLabel = "FP_slits";
    const int columns = (panes + 1) / 2, rows = std::min(panes, 2);
    for (int p = 0; p < panes; ++p) {
        std::vector<Curve> curves;
        const double width = std::pow(30., p % 4 - 1.);
        for (int i = 0; i < count; ++i) {
            const double centre = width * (i * 7 % 30 - 15), weight = 3000 * std::pow(0.7, i) * std::pow(1e-5, p % 3);
            curves.push_back(
                BellCurve(LinearGrid(centre - 8 * width, centre + 8 * width, 64), centre, 2 * width, weight,
                          Format("$%d$%s:%.1f%%", 42 - i % 6, Trim(ElementSymbol(16 + i / 6)).c_str(), 90. / (i + 1))));
        }
        if (count > 0) curves[0].settingFragment = true;
        const Scale scale = p % 2 ? Scale::Log : Scale::Linear;
        TMyPlot& pane = plot.AddPane({1000. * (p / 2) / columns, 1000. - 1000. * (p % 2) / rows,
                                      1000. * (p / 2 + 1) / columns, 1000. - 1000. * (p % 2 + 1) / rows});
        pane.title = "Position after the slits";
        pane.SetupAxes({"X (mm)", GetXRange(curves)}, {"Yield (pps/mm)", GetYRange(curves), scale}, Headroom::Wide);
        pane.SetCurves(std::move(curves), {panes > 1 ? Legend::AtPeaks : Legend::Box, panes == 1, CurveMethod::Spline});
        pane.SetXMarker(5 * width, 0);
    }
    return plot;
}

// An envelope over blocks, and measured points with errors.
inline Plot ExampleMeasurements()
{
    Plot plot = ExampleCurves(0, 2);
    plot.kind = PlotKind::EnergyLoss;
    Curve envelope("X"), measured("measured"), model("model");
    for (double s : LinearGrid(0, 20, 100)) envelope.Add(s, 30 * std::sin(s / 3));
    for (double E : LogGrid(0.1, 1000, 12)) {
        model.Add(E, 50 / std::sqrt(E));
        measured.Add(E, 60 / std::pow(E, 0.55));
        measured.yError.push_back(0.3 * measured.y.back());
    }
    TMyPlot &above = plot.panes[0], &below = plot.panes[1];
    above.SetupAxes({"Length (m)", {0, 20}}, {"Envelope (mm)", {-50, 50}});
    above.SetCurves({envelope});
    above.blocks = {{5, "D1", 2, 6}, {BlockPlotPosition::Multipole, "Q1", 8, 10, -40, 40}, {3, "Foil", 12, 12}};
    below.SetupAxes({"Energy (MeV/u)", {0.08, 1000}, Scale::Log}, {"Cross section (mb)", {0.5, 300}, Scale::Log});
    below.SetCurves({measured, model}, {.symbols = true})
        .SetChi2Box("Model against data", 13, 250, 1.2, 3.4, 0.11, 0.27);
    return plot;
}

inline Plot ExampleChart(int count = 3000)
{
    std::vector<MapCell> cells;
    ValueRange Ns, Zs;
    for (int Z = 1; Z <= 118; ++Z)
        for (int N = 0; N <= 180 && std::ssize(cells) < count; ++N)
            if (const int code = GetIsotopeCodeZN(Z, N); code > 0 && code < IsotopeCode::Unbound) {
                cells.push_back(
                    {double(N), 0.5, double(Z), 0.5, 200 * std::pow(Bell(N, Z * (1 + Z / 170.), 2.5), 0.5) / Z});
                for (double edge : {-1., 1.}) Ns.Include(N + edge), Zs.Include(Z + edge);
            }
    Plot plot = TitledPlot(PlotKind::Chart, "Cross sections");
    TMyPlot& pane = plot.AddPane({0, 1000, 900, 0});
    pane.SetupAxes({"Neutrons (N)", Ns}, {"Protons (Z)", Zs});
    pane.SetCellValues(std::move(cells), Scale::Log).BuildNuclideCells(Axis::N, Axis::Z);
    pane.SetXMarker(0.5, 8);
    pane.SetYMarker(0.5, 6);
    return plot;
}

inline Plot ExamplePeaks(int count = 40)
{
    const int side = std::ceil(std::sqrt(count));
    std::vector<MapPeak> peaks;
    for (int i = 0; i < count; ++i) {
        const Creglage nucleus(10 + i / side, 12 + i / side + i % side);
        MapPeak& peak =
            peaks.emplace_back(MapPeak{200 + 10. * (i % side) - i / side, 2, 100 + 20. * (i / side) + i % side, 4,
                                       1e6 * std::pow(0.2, std::abs(i % side - 2) % 9 + i / side % 7)});
        peak.name = nucleus.GetName(10);
        peak.label = nucleus.GetName();
        peak.rate = peak.value;
        peak.fragment = nucleus;
    }
    Plot plot = TitledPlot(PlotKind::Identification, "dE-TOF");
    TMyPlot& pane = plot.AddPane({0, 1000, 900, 0});
    pane.SetupAxes({"Time of flight (ns)", {190. - side, 200. + 10 * side}},
                   {"Energy loss (MeV)", {85, 100. + 21 * side}});
    pane.content.emplace<PeakMap>(std::move(peaks), 1e-20).identification = count <= 50;
    return plot;
}

inline Plot ExampleSpectrum(int channels = 128)
{
    CountGrid grid(CountGrid::Holds::Spectrum, channels, {-0.5, channels - 0.5}, channels, {-0.5, channels - 0.5});
    std::mt19937 random(1);
    for (int row = 0; row < channels; ++row)
        for (int column = 0; column < channels; ++column) {
            const double x = 1. * column / channels, y = 1. * row / channels;
            const double mean = 0.3 + 3e4 * Bell(x, 0.4, 0.06) * Bell(y, 0.2 + x, 0.03) +
                                500 * Bell(x, 0.75, 0.04) * Bell(y, 0.3, 0.04);
            grid.At(column, row) = std::poisson_distribution<int>(mean)(random);
        }
    grid.colours.decadeStep = 1. / 3;
    Plot plot = TitledPlot(PlotKind::Spectrum2D, "Spectrum");
    TMyPlot& pane = plot.AddPane({0, 1000, 900, 0});
    pane.SetupAxes({"X (channels)", grid.GetXRange()}, {"Y (channels)", grid.GetYRange()});
    pane.gate = Contour::Rectangle(0.6 * channels, 0.15 * channels, 0.9 * channels, 0.45 * channels);
    pane.content = std::move(grid);
    return plot;
}

inline std::vector<std::pair<std::string, Plot>> ExamplePlots()
{
    return {{"Plot of curves", ExampleCurves()},   {"Plot in six panes", ExampleCurves(12, 6)},
            {"Plot of measurements", ExampleMeasurements()}, {"Plot of a chart", ExampleChart()},
            {"Plot of a small chart", ExampleChart(70)},     {"Plot of peaks", ExamplePeaks()},
            {"Plot of a spectrum", ExampleSpectrum()}};
}
