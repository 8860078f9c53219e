#include "beamline/blocks/block_compound.h"
#include "experiment/experimentstate.h"
#include "nucdata/proj.h"
#include "nucdata/tables/nuclearproperties.h"
#include "reactions/epax.h"
#include "reactions/fusion/excitationfunction.h"
#include "scripteduser.h"
#include "studies/chains/crosssectionplot.h"
#include "studies/chains/nucleardata.h"

#include <benchmark/benchmark.h>

static void PropertyMapOfTheChart(benchmark::State& state)
{
    CreateDefaultSetup();
    for (auto _ : state) benchmark::DoNotOptimize(MakePropertyPlot(Property::S2n, {{Axis::N, Axis::Z, true}, {0, 200}}));
}
BENCHMARK(PropertyMapOfTheChart)->Unit(benchmark::kMillisecond);

static void EpaxMapOfUranium(benchmark::State& state)
{
    CreateDefaultSetup();
    Projectile() = Cproj(92, 146, 92, 345, 1, IntensityUnit::pnA);
    ScriptedUser user;
    for (auto _ : state) benchmark::DoNotOptimize(MakeCrossSectionPlot({Axis::N, Axis::Z, true}, {0, 200, 0, EPAX_215}, {}, user));
}
BENCHMARK(EpaxMapOfUranium)->Unit(benchmark::kMillisecond);

// 16O on 174Yb to 186Pt, from below the barrier to ten times its height
static void ExcitationFunctionWithResidue(benchmark::State& state)
{
    CreateDefaultSetup();
    Compound target(70);
    target.SetIngredientMass(0, 174);
    const C_fusion_compound compound(Cproj(8, 8, 8, 6, 1, IntensityUnit::pnA), target);
    for (auto _ : state)
        benchmark::DoNotOptimize(CalcExcitationFunction(compound, Celement(78, 108), false, {.residue = true, .low = 50, .high = 660}, 32));
}
BENCHMARK(ExcitationFunctionWithResidue)->Unit(benchmark::kMillisecond);
