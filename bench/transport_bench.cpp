// Nuclei per second through the line of the example "ca48_wedge", without charge states.

#include "nucdata/tables/isotopemap.h"
#include "platform/paths.h"
#include "programfiles.h"
#include "transport/ca48line.h"

#include <benchmark/benchmark.h>

static void AllProducts(benchmark::State& state)
{
    SetDirectories(Paths(), ProgramFolder(), "/tmp/kova-bench/");
    Ca48Line line;
    RunMonitorThatNeverStops monitor;
    int nuclei = 0;
    for (auto _ : state) {
        ClearCalculatedNuclei();
        for (int Z = 1; Z <= 20; ++Z)
            for (int N = 0; N <= 28; ++N) {
                CurrentNucleus().SetBareZN(Z, N);
                if (GetIsotopeCodeZN(Z, N) <= 0) continue;
                CalcNucleusTransmission(monitor);
                ++nuclei;
            }
    }
    state.counters["nuclei/s"] = benchmark::Counter(nuclei, benchmark::Counter::kIsRate);
    state.counters["stored"] = CalculatedNuclei().nuclei.size();
}
BENCHMARK(AllProducts)->Unit(benchmark::kMillisecond);

static void SettingFragmentOnly(benchmark::State& state)
{
    Ca48Line line;
    Ccalc record(SettingFragment());
    for (auto _ : state) benchmark::DoNotOptimize(TransmitNucleus(record, {.store = true}));
}
BENCHMARK(SettingFragmentOnly)->Unit(benchmark::kMicrosecond);
