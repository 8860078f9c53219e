// Painting plots of 1600 x 1000 pixels, and following the mouse over them.

#include <benchmark/benchmark.h>

#include "exampleplots.h"
#include "platform/paths.h"
#include "plots/pane/paintplot.h"
#include "plots/window/canvas.h"
#include "programfiles.h"

#include <QtWidgets>
#include <clocale>

namespace {

// Each benchmark calls this. The application is made at the first call and kept, since a process
// can have only one; its arguments are static because it refers to them.
void StartProgram()
{
    static int argc = 1;
    static char name[] = "bench";
    static char* argv[] = {name, nullptr};
    static QApplication app(argc, argv);
    std::setlocale(LC_NUMERIC, "C");
    SetDirectories(Paths(), ProgramFolder(), ProgramFolder());
}

Plot NoisyCurve()
{
    // A fixed seed gives the same noise in each run, so that times can be compared.
    std::mt19937 random(1);
    Curve curve("noise");
    // Noise with a standard deviation of 1 on a sine of height 1, so the axis from -5 to 5 holds
    // nearly all points.
    for (double x : LinearGrid(0, 100, 100000)) curve.Add(x, std::sin(x / 10) + std::normal_distribution<>()(random));
    Plot plot;
    plot.AddPane().SetupAxes({"x", {0, 100}}, {"y", {-5, 5}});
    plot.panes[0].SetCurves({curve}, {.method = CurveMethod::Spline});
    return plot;
}

Plot MillionBins() { return ExampleSpectrum(1000); }
Plot Chart() { return ExampleChart(3000); }

Plot SmoothPeaks()
{
    Plot plot = ExamplePeaks(1000);
    // A reference into the plot, so the changes below reach the plot that is returned.
    PeakMap& map = *plot.panes[0].FindPeaks();
    map.smooth = true;
    for (MapPeak& peak : map.peaks) peak.sigmaX *= 4, peak.sigmaY *= 4;    // they overlap
    return plot;
}

void Paint(benchmark::State& state, Plot (*make)())
{
    StartProgram();
    const Plot plot = make();
    QImage picture(1600, 1000, QImage::Format_RGB32);
    for (auto _ : state) {
        // An image can have only one active painter; this one ends its painting when the round
        // destroys it.
        QPainter painter(&picture);
        PaintPlot(painter, picture.rect(), plot);
    }
}

void MoveMouse(benchmark::State& state, Plot (*make)())
{
    StartProgram();
    Plot plot = make();
    PlotCanvas canvas(plot);
    canvas.resize(1600, 1000);
    canvas.show();
    // The first painting is done before the measurement.
    QCoreApplication::processEvents();
    int step = 0;
    for (auto _ : state) {
        // One pixel further in each round, x = 201 to 1199 and then 200 again, so each event has a
        // new position inside the canvas.
        const QPointF at(200 + ++step % 1000, 500);
        QMouseEvent move(QEvent::MouseMove, at, at, Qt::NoButton, {}, {});
        QCoreApplication::sendEvent(&canvas, &move);
        // Carries out what the move has posted, such as repaints, within the same round.
        QCoreApplication::processEvents();
    }
}

}    // namespace

BENCHMARK_CAPTURE(Paint, NoisyCurve, NoisyCurve)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Paint, MillionBins, MillionBins)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Paint, Chart, Chart)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Paint, SmoothPeaks, SmoothPeaks)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(MoveMouse, NoisyCurve, NoisyCurve)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(MoveMouse, MillionBins, MillionBins)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(MoveMouse, Chart, Chart)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(MoveMouse, SmoothPeaks, SmoothPeaks)->Unit(benchmark::kMillisecond);
