#include "beamline/block.h"
#include "beamline/optics/testrays.h"
#include "experiment/experimentstate.h"
#include "platform/text.h"
#include "utilities/meanerror/meandata.h"
#include "utilities/physical/ionfigures.h"

#include <benchmark/benchmark.h>

// What one key in the physical calculator costs.
static void FiguresOfAnIon(benchmark::State& state)
{
    const IonAndMatter given{Celement(54, 78), Compound(14, 300), Compound(13)};
    double energy_MeVu = 50;
    for (auto _ : state) benchmark::DoNotOptimize(IonFigures(given, energy_MeVu += 0.01));
}
BENCHMARK(FiguresOfAnIon)->Unit(benchmark::kMillisecond);

// And one in "Goodies".
static void TestRaysToTheEnd(benchmark::State& state)
{
    CreateDefaultSetup();
    for (auto _ : state) {
        TestRayRequest rays{.ion = &SettingFragment(), .tofStart = Blocks().First(), .tofStop = Blocks().Last(),
                            .energyBlock = Blocks().Last()};
        TraceTestRays(rays);
    }
}
BENCHMARK(TestRaysToTheEnd)->Unit(benchmark::kMillisecond);

static void MeanOf4096Channels(benchmark::State& state)
{
    std::string text;
    for (int i = 0; i < 4096; ++i) AppendFormat(text, "%d 0.3 100 10\n", i);
    for (auto _ : state) benchmark::DoNotOptimize(MeanData(text, MeanColumns::X_dX_Y_dY));
}
BENCHMARK(MeanOf4096Channels)->Unit(benchmark::kMillisecond);
