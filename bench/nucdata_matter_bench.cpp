// Ions in matter. Aims on one core: energy after a layer 30 ns, a range table 1 ms, energy straggling of a layer 5 us.

#include <benchmark/benchmark.h>

#include "nucdata/compound.h"
#include "nucdata/matter/chargestates.h"
#include "nucdata/matter/range.h"
#include "nucdata/matter/straggling.h"
#include "platform/options.h"

static const Celement calcium(20, 28);
static const Compound aluminium(13);

// As loops do it: the table is found once.
static void EnergyAfterLayer(benchmark::State& state)
{
    const IonRange range = SelectRangeTable(calcium, aluminium);
    double E = 50;
    for (auto _ : state) {
        benchmark::DoNotOptimize(range.GetEnergyAfterLayer(E, 20));
        E = E < 300 ? E + 0.01 : 50;
    }
}
BENCHMARK(EnergyAfterLayer);

static void EnergyAfterLayerAskedOnce(benchmark::State& state)
{
    double E = 50;
    for (auto _ : state) {
        benchmark::DoNotOptimize(GetEnergyAfterLayer(calcium, E, aluminium, 20));
        E = E < 300 ? E + 0.01 : 50;
    }
}
BENCHMARK(EnergyAfterLayerAskedOnce);

// The argument is the number of elements in the material.
static void RangeTable(benchmark::State& state)
{
    Compound material(6);
    for (int i = 1; i < state.range(0); ++i) {
        material.SetIngredientUsed(i, true);
        material.SetIngredientZ(i, 6 + i);
    }
    for (auto _ : state) {
        Options().CoefStraggK2 += 1e-9;    // makes the present table out of date
        benchmark::DoNotOptimize(GetRange(calcium, 100, material));
    }
}
BENCHMARK(RangeTable)->Arg(1)->Arg(3)->Arg(5);

// With all that is kept of an ion and its charge exchange in an element.
static void FirstRangeTableOfAnIon(benchmark::State& state)
{
    int Z = 10;
    for (auto _ : state) benchmark::DoNotOptimize(GetRange(Celement(Z++, 40), 100, aluminium));
}
BENCHMARK(FirstRangeTableOfAnIon)->Iterations(90);

static void EnergyStraggling(benchmark::State& state)
{
    for (auto _ : state) benchmark::DoNotOptimize(GetEnergyStraggling(calcium, 100, aluminium, 100));
}
BENCHMARK(EnergyStraggling);

static void LateralStraggling(benchmark::State& state)
{
    for (auto _ : state) benchmark::DoNotOptimize(GetLateralStraggling(calcium, 100, aluminium, 100));
}
BENCHMARK(LateralStraggling);

// The argument is the model of the options.
static void ChargeStates(benchmark::State& state)
{
    Options().chargeModel = state.range(0);
    const Celement xenon(54, 78);
    double E = 20;
    for (auto _ : state) {
        benchmark::DoNotOptimize(CalcChargeStateDistribution(xenon, E, aluminium));
        E = E < 1000 ? E * 1.002 : 20;
    }
}
BENCHMARK(ChargeStates)->DenseRange(0, 5);
