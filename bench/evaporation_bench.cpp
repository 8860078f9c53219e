/*
 * Measures how long evaporation and fission calculations take. The first two benchmarks fill an
 * AblationTask once and run it anew in each round. The other two take 238U, one computing fission
 * yields at a given excitation energy, the other running the whole abrasion-fission. Two of them
 * write the shared projectile before their loop.
 */
#include "evaporation/abrasionablation.h"
#include "evaporation/abrasionfission.h"
#include "evaporation/fissioncompare.h"
#include "nucdata/proj.h"

#include <benchmark/benchmark.h>

// All fragments of one beam on beryllium.
static void FragmentationOfTheWholeChart(benchmark::State& state)
{
    // 48Ca, 208Pb and 238U; the argument 0 to 2 picks one.
    const Celement beams[] = {Celement(20, 28), Celement(82, 126), Celement(92, 146)};
    Projectile() = Cproj();
    Projectile().SetNucleus(beams[state.range(0)]);
    Projectile().energy_MeVu = 500;
    state.SetLabel(Projectile().GetName());
    AblationTask task;
    task.mode = AblationMode::Fragmentation;
    task.initial = Projectile();
    for (auto _ : state) benchmark::DoNotOptimize(ManagementAbrationAblation(task).GetTotalResidue());
}
BENCHMARK(FragmentationOfTheWholeChart)->DenseRange(0, 2)->Unit(benchmark::kMillisecond);

static void ExcitedNucleus(benchmark::State& state)
{
    AblationTask task;
    task.initial = Celement(68, 96);
    // An interval of 2 MeV around 60 MeV.
    task.lower_MeV = 59;
    task.upper_MeV = 61;
    for (auto _ : state) benchmark::DoNotOptimize(ManagementAbrationAblation(task).GetTotalResidue());
}
BENCHMARK(ExcitedNucleus)->Unit(benchmark::kMillisecond);

// Yields of all fragments, cold.
static void FissionOf238U(benchmark::State& state)
{
    for (auto _ : state) {
        // A new object in each round, so that it holds no yields of the round before.
        FissionCS yields(Celement(92, 146), Mechanism::CoulombFission);
        yields.SetExcitationEnergy(state.range(0));
        yields.ComputeZNYields();
        benchmark::DoNotOptimize(yields.GetYield(50, 82));
    }
}
BENCHMARK(FissionOf238U)->Arg(13)->Arg(80)->Arg(250)->Unit(benchmark::kMillisecond);

static void AbrasionFissionOf238U(benchmark::State& state)
{
    Projectile() = Cproj(92, 146, 92, 1000, 1, IntensityUnit::pnA);
    AF_FissileRegion regions;
    for (auto _ : state) benchmark::DoNotOptimize(RunAbrasionFission(regions));
}
BENCHMARK(AbrasionFissionOf238U)->Unit(benchmark::kMillisecond);
