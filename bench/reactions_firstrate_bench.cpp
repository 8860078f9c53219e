#include "evaporation/abrasionfission.h"
#include "evaporation/fissioncompare.h"
#include "nucdata/compound.h"
#include "nucdata/targetmaterial.h"
#include "reactions/fusion/compoundnuclei.h"

#include <benchmark/benchmark.h>

// What the first rate of a mechanism has to wait for.

static void Prepare(int Z, int N, double energy_MeVu, int targetZ, double thickness_mgcm2)
{
    static Compound target(4);
    target = Compound(targetZ, thickness_mgcm2, ThicknessUnit::MgCm2);
    ConnectTargetMaterial(+[]() -> const Compound& { return target; });
    Projectile() = Cproj(Z, N, Z, energy_MeVu, 1, IntensityUnit::pnA);
}

// 40Ar stopping in tin, at so many MeV/u.
static void FusionResiduesOfAThickTarget(benchmark::State& state)
{
    Prepare(18, 22, state.range(0), 50, 5000);
    for (auto _ : state) benchmark::DoNotOptimize(ManagementAbrationAblation(MakeFusionInTarget()).GetTotalResidue());
}
BENCHMARK(FusionResiduesOfAThickTarget)->Arg(5)->Arg(10)->Arg(20)->Arg(140)->Unit(benchmark::kMillisecond);

static void YieldsOfThreeRegions(benchmark::State& state)
{
    Prepare(92, 146, 345, 4, 1000);
    AF_FissileRegion& regions = AbrasionFissionRegions();
    RunAbrasionFission(regions);
    for (int i = 0; i < 3; ++i) regions.TakeResultsFrom(i);
    CachedFission model;
    for (auto _ : state)
        for (int i = 0; i < 3; ++i) benchmark::DoNotOptimize(BuildAbrasionFissionCS(model, i));
}
BENCHMARK(YieldsOfThreeRegions)->Unit(benchmark::kMillisecond);
