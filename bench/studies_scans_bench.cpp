#include "mixedline.h"
#include "studies/optics/opticsfit.h"
#include "studies/scans/batchrun.h"
#include "studies/scans/brhoscan.h"
#include "studies/scans/optimumtarget.h"
#include "studies/scans/targetwedge.h"
#include "transport/area.h"

#include <benchmark/benchmark.h>

static void OptimumTargetOfSulphur(benchmark::State& state)
{
    OpenExample();
    RunMonitorThatNeverStops monitor;
    for (auto _ : state) benchmark::DoNotOptimize(FindOptimumTarget({SettingFragment()}, monitor));
}
BENCHMARK(OptimumTargetOfSulphur)->Unit(benchmark::kMillisecond);

// 300 points of 49 nuclei
static void DefaultTargetAndWedgeGrid(benchmark::State& state)
{
    OpenExample();
    TWOptimizationSettings settings;
    ProposeThicknesses(settings, SettingFragment());
    RunMonitorThatNeverStops monitor;
    for (auto _ : state) benchmark::DoNotOptimize(ScanTargetAndWedge(SettingFragment(), settings, {}, monitor));
}
BENCHMARK(DefaultTargetAndWedgeGrid)->Unit(benchmark::kMillisecond);

static void BatchOverAllProducts(benchmark::State& state)
{
    OpenExample();
    RunMonitorThatNeverStops monitor;
    for (auto _ : state) benchmark::DoNotOptimize(RunBatch({1, 0, 22, 30}, monitor, {}));
}
BENCHMARK(BatchOverAllProducts)->Unit(benchmark::kMillisecond);

// The same on a line with detectors, and a scan of its rigidity.
static void BatchBeforeDetectors(benchmark::State& state)
{
    OpenExample("ca48_identification.kpp");
    RunMonitorThatNeverStops monitor;
    for (auto _ : state) benchmark::DoNotOptimize(RunBatch({10, 10, 20, 28}, monitor, {}));
}
BENCHMARK(BatchBeforeDetectors)->Unit(benchmark::kMillisecond);

static void BrhoScanBeforeDetectors(benchmark::State& state)
{
    OpenExample("ca48_identification.kpp");
    RunMonitorThatNeverStops monitor;
    for (auto _ : state) benchmark::DoNotOptimize(ScanBrho(SettingFragment(), {3, 5}, monitor));
}
BENCHMARK(BrhoScanBeforeDetectors)->Unit(benchmark::kMillisecond);

static void FitOfSixQuadrupoles(benchmark::State& state)
{
    BuildSixQuadrupoles();
    OpticsFit fit;
    RunMonitorThatNeverStops monitor;
    for (auto _ : state) {
        const OpticsFit::Result result = fit.Run({}, monitor);
        state.counters["evaluations"] = result.info[7];
        state.counters["chi2"] = result.final.chi2;
        fit.RestorePrevious();
    }
}
BENCHMARK(FitOfSixQuadrupoles)->Unit(benchmark::kMillisecond);
