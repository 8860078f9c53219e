#include <benchmark/benchmark.h>

#include "nucdata/compound.h"
#include "nucdata/proj.h"
#include "nucdata/reglage.h"
#include "nucdata/targetmaterial.h"
#include "platform/paths.h"
#include "plotdata/chains/plottype.h"
#include "programfiles.h"
#include "reactions/fragmentation/convolutionplots.h"
#include "reactions/fragmentation/modelcomparison.h"
#include "reactions/fusion/deexcitationchannels.h"
#include "reactions/fusion/partialwaves.h"
#include "reactions/reactionnew.h"

namespace {

void SetReaction(int Z, int A, double energy_MeVu, int targetZ)
{
    static Compound target;
    SetDirectories(Paths(), ProgramFolder(), "/nowhere/");
    target = Compound(targetZ);
    ConnectTargetMaterial(+[]() -> const Compound& { return target; });
    Projectile() = Cproj(Z, A - Z, Z, energy_MeVu, 1, IntensityUnit::pnA);
}

// What the dialog of fragmentation calculates after every key.
void FragmentationModels(benchmark::State& state)
{
    SetReaction(20, 48, 140, 4);
    SettingFragment() = Creglage(16, 26);
    for (auto _ : state) benchmark::DoNotOptimize(ModelComparison());
}
BENCHMARK(FragmentationModels)->Unit(benchmark::kMillisecond);

// 40Ar on 165Ho.
void FusionChannels(benchmark::State& state)
{
    SetReaction(18, 40, 7, 67);
    const ReactionNew reaction(0);
    for (auto _ : state) benchmark::DoNotOptimize(ComputeDeexcitationChannels(reaction, ComputePartialWaves(reaction)));
}
BENCHMARK(FusionChannels)->Unit(benchmark::kMillisecond);

// All fragments of 238U.
void ConvolutionMap(benchmark::State& state)
{
    SetReaction(92, 238, 1000, 4);
    for (auto _ : state)
        benchmark::DoNotOptimize(MakeConvolutionAnalysisPlot({.twoDimensional = true}, {.first = 1, .last = 92}));
}
BENCHMARK(ConvolutionMap)->Unit(benchmark::kMillisecond);

}    // namespace
