// The scans of the RF blocks, behind the line of the example "ca48_wedge" and a drift of 10 m.

#include "beamline/blocks/block_rf.h"
#include "beamline/calcblock.h"
#include "beamline/optics/testrays.h"
#include "beamline/scans/buncherscan.h"
#include "platform/paths.h"
#include "programfiles.h"
#include "transport/ca48line.h"
#include "transport/scans/rfoptimization.h"

#include <benchmark/benchmark.h>

template <class Block> static Block& Append(BlockKind kind)
{
    CreateBlock(BlockKind::Drift)->SetLength(10);
    auto& block = static_cast<Block&>(*CreateBlock(kind));
    ConnectTransmission();
    AssignChargeSections();
    ResultColumns().Rebuild();
    RecalculateOptics();
    return block;
}

static void SeparatorWith100PointsAnd49Nuclei(benchmark::State& state)
{
    SetDirectories(Paths(), ProgramFolder(), "/tmp/kova-bench/");
    const Ca48Line line;
    auto& separator = Append<BLOCK_Kicker>(BlockKind::RFsepar);
    const ScanOptimizationSettings settings{
        .firstMin = -6, .firstMax = 6, .T_N = 20, .widthMin = 2, .widthMax = 10, .W_N = 5};
    RunMonitorThatNeverStops monitor;
    for (auto _ : state)
        state.counters["best pps"] =
            OptimizeRFSeparator(separator, settings, monitor).best[RFOptimization::Intensity].maxValue;
}
BENCHMARK(SeparatorWith100PointsAnd49Nuclei)->Unit(benchmark::kMillisecond);

static void BuncherMapOfPhaseAndVoltage(benchmark::State& state)
{
    SetDirectories(Paths(), ProgramFolder(), "/tmp/kova-bench/");
    const Ca48Line line;
    auto& buncher = Append<BLOCK_Buncher>(BlockKind::RFbuncher);
    const RFArrival arrival = CalcRFArrival(buncher, SettingFragment());
    RunMonitorThatNeverStops monitor;
    for (auto _ : state) benchmark::DoNotOptimize(MakeBuncherMap(buncher, arrival, monitor));
    state.counters["steps in the gap"] = Options().NP;
}
BENCHMARK(BuncherMapOfPhaseAndVoltage)->Unit(benchmark::kMillisecond);
