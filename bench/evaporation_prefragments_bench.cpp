/*
 * Measures a prefragment scan for the fragment with Z = 12 and N = 14, after resetting the shared
 * projectile.
 */
#include "evaporation/prefragmentscan.h"
#include "nucdata/proj.h"

#include <benchmark/benchmark.h>

// 134 runs
static void PrefragmentsOf26MgFrom48Ca(benchmark::State& state)
{
    Projectile() = Cproj();
    for (auto _ : state) benchmark::DoNotOptimize(ScanPrefragments(Celement(12, 14)).sum_mb);
}
BENCHMARK(PrefragmentsOf26MgFrom48Ca)->Unit(benchmark::kMillisecond);
