// Designing the degrader of the example "ca48_wedge", with 64 intervals.

#include "platform/paths.h"
#include "programfiles.h"
#include "transport/ca48line.h"
#include "transport/degrader/customshape.h"
#include "transport/degrader/wedgeangles.h"

#include <benchmark/benchmark.h>

template <class Design>
static void TimeDesign(benchmark::State& state, Design design)
{
    SetDirectories(Paths(), ProgramFolder(), "/tmp/kova-bench/");
    Ca48Line line;
    BLOCK_Wedge_Dlg data(*line.wedge);
    data.FindUpstreamSlitLimits();
    data.targetBlock = line.dipoles[3];
    RunMonitorThatNeverStops monitor;
    for (auto _ : state) benchmark::DoNotOptimize(design(data, monitor));
}

static void WedgeScan(benchmark::State& state)
{
    TimeDesign(state, [](BLOCK_Wedge_Dlg& data, RunMonitor& monitor) { return ScanWedgeAngles(data, 64, monitor); });
}
BENCHMARK(WedgeScan)->Unit(benchmark::kMillisecond);

static void ShapeSearch(benchmark::State& state)
{
    CustomShape shape;
    shape.Build(64, 150, 300);
    TimeDesign(state, [&](BLOCK_Wedge_Dlg& data, RunMonitor& monitor) {
        return SearchCustomShape(shape, data, ProfileAim::Achromatic, monitor);
    });
}
BENCHMARK(ShapeSearch)->Unit(benchmark::kMillisecond);
