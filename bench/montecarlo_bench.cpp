// Tried rays per second through the line of the example "ca48_wedge", counted into the grid of a plot.

#include "montecarlo/run/runsetup.h"
#include "platform/paths.h"
#include "programfiles.h"
#include "transport/ca48line.h"

#include <benchmark/benchmark.h>

// The options belong to the whole process, so each case sets both the shape of the losses and the
// charge states and takes neither over from the case before.
static void Rays(benchmark::State& state, int straggleShape, int charges)
{
    constexpr int Batch = 100000;
    SetDirectories(Paths(), ProgramFolder(), "/tmp/kova-bench/");
    ConnectTransmission();
    Ca48Line line;
    Options().EnergyStragShape = straggleShape;
    Options().chargeStatesOn = Options().charge = charges;
    BLOCK* const end = line.dipoles[3];
    const MonteCarloRequest request{
        {RayQuantity::X, end, end, end}, {RayQuantity::Y, end, end, end}, {}, Creglage(16, 26)};
    ScriptedUser user;
    const std::unique_ptr<TransmissionRun> run = MakeTransmissionRun(user, request);
    Plot plot = MakeTransmissionPlot(request, *run);
    // The rays go straight into the grid of the first pane; std::get throws if that pane holds
    // other content.
    for (auto _ : state) run->Run(Batch, std::get<CountGrid>(plot.panes[0].content));
    // The run is made new in this call, so all its tried rays belong to the loop.
    state.counters["rays/s"] = benchmark::Counter(double(run->GetTried()), benchmark::Counter::kIsRate);
}
// The first number is the shape of the losses, the second switches the charge states.
BENCHMARK_CAPTURE(Rays, GaussianLosses, 0, 0)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Rays, SkewedLosses, 1, 0)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Rays, ChargeStates, 0, 1)->Unit(benchmark::kMillisecond);

static void PrepareOneNucleus(benchmark::State& state)
{
    SetDirectories(Paths(), ProgramFolder(), "/tmp/kova-bench/");
    ConnectTransmission();
    Ca48Line line;
    BLOCK* const end = line.dipoles[3];
    // The object is built anew in each round, so its construction is measured together with
    // Prepare.
    for (auto _ : state) MC_TransPlot(Ccalc(16, 26), 0, {0, end, end, end}, {2, end, end, end}).Prepare();
}
BENCHMARK(PrepareOneNucleus)->Unit(benchmark::kMillisecond);
