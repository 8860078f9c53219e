// The six panes of 30 fragments at the last block, and the search over about a hundred combinations of charge states.

#include "platform/paths.h"
#include "programfiles.h"
#include "studies/distributions/blockplot.h"
#include "transport/area.h"
#include "transport/chargesearch.h"
#include "transport/chargestates.h"
#include "transport/heavyline.h"

#include <benchmark/benchmark.h>

static void SixPanesOfThirtyFragments(benchmark::State& state)
{
    SetDirectories(Paths(), ProgramFolder(), "/tmp/kova-bench/");
    Ca48Line line;
    line.dipoles[3]->planes[0].slits.SetUsed(false);    // so that thirty arrive
    RunMonitorThatNeverStops monitor;
    ClearCalculatedNuclei();
    CalcArea({20, 28}, {3, 4}, monitor);
    for (auto _ : state) {
        const Plot plot = MakeBlockPlot({BlockPlotKind::Selection, line.dipoles[3]}, monitor);
        state.counters["curves"] = std::get<CurveSet>(plot.panes[5].content).curves.size();
    }
}
BENCHMARK(SixPanesOfThirtyFragments)->Unit(benchmark::kMillisecond);

static void ChargeStateSearch(benchmark::State& state)
{
    SetDirectories(Paths(), ProgramFolder(), "/tmp/kova-bench/");
    HeavyLine line;
    Options().FragmentIndivid = 1e-12, Options().FragmentTotal = 1e-24;
    RunMonitorThatNeverStops monitor;
    Ccalc record(SettingFragment());
    ForEachChargeCombination(record, monitor, SectionEnergy::Carried, [&] { ++state.counters["combinations"].value; });
    for (auto _ : state) {
        Creglage fragment = SettingFragment();
        benchmark::DoNotOptimize(OptimizeChargeStates(nullptr, fragment));
    }
}
BENCHMARK(ChargeStateSearch)->Unit(benchmark::kMillisecond);
