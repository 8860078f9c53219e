#include "nucdata/decay/decayanalysis.h"
#include "nucdata/decay/mapedits.h"

#include <benchmark/benchmark.h>

// One pass each. The first of a process also estimates the masses of the whole chart: choose one with
// --benchmark_filter for the time after a fresh start.

static void SearchForBoundIsotopes(benchmark::State& state)
{
    for (auto _ : state) state.counters["found"] = static_cast<double>(SearchParticleBoundIsotopes()->size());
}
BENCHMARK(SearchForBoundIsotopes)->Iterations(1)->Unit(benchmark::kMillisecond);

static void SearchForAllConflicts(benchmark::State& state)
{
    for (auto _ : state)
        for (std::optional<Celement> at = Celement(); (at = FindDecayConflict(*at, SearchDirection::Forward));)
            state.counters["found"] += 1;
}
BENCHMARK(SearchForAllConflicts)->Iterations(1)->Unit(benchmark::kMillisecond);
