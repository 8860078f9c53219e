// Tried rays per second of processor time in the open window of a plot, and how long a key may have to wait for it.

#include "analysis/montecarlo/rundriver.h"
#include "platform/paths.h"
#include "plots/window/graph.h"
#include "plots/window/runcontrol.h"
#include "programfiles.h"
#include "transport/ca48line.h"

#include <QApplication>
#include <benchmark/benchmark.h>
#include <clocale>
#include <ctime>

// The run works inside the event loop, so a round only calls processEvents, and the rays tried
// meanwhile are read from the run afterwards.
static void RaysInTheWindow(benchmark::State& state)
{
    // Qt chooses its platform when the application is constructed, so this has to come first.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    int count = 1;
    char name[] = "bench", *arguments[] = {name, nullptr};
    const QApplication application(count, arguments);
    // On Unix the constructor of QApplication takes over the locale of the user; numbers need the
    // decimal point again.
    std::setlocale(LC_NUMERIC, "C");
    SetDirectories(Paths(), ProgramFolder(), "/tmp/kova-bench/");
    ConnectTransmission();
    Ca48Line line;
    BLOCK* const end = line.dipoles[3];
    ScriptedUser user;
    Commands commands;
    const std::unique_ptr<TGraph> graph(
        StartTransmissionRun({nullptr, user, commands},
                             {{RayQuantity::X, end, end, end}, {RayQuantity::Y, end, end, end}, {}, Creglage(16, 26)}));
    graph->showNormal();
    graph->resize(1600, 1000);
    QCoreApplication::processEvents();

    const auto& run = static_cast<const TransmissionRun&>(*graph->GetRun().GetSource());
    // Rays tried while the window opened must not count.
    const int64_t before = run.GetTried();
    std::clock_t longest = 0;
    for (auto _ : state) {
        const std::clock_t start = std::clock();
        QCoreApplication::processEvents();
        // A key pressed as a round starts waits until it ends, so the slowest round counts.
        longest = std::max(longest, std::clock() - start);
    }
    state.counters["rays/s"] = benchmark::Counter(double(run.GetTried() - before), benchmark::Counter::kIsRate);
    state.counters["longest wait, s"] = double(longest) / CLOCKS_PER_SEC;
}
BENCHMARK(RaysInTheWindow)->Iterations(100)->Unit(benchmark::kMillisecond);
