#include <benchmark/benchmark.h>

#include "evaporation/abrasionfission.h"
#include "evaporation/plots/emplots.h"
#include "evaporation/plots/fissionfragmentplots.h"
#include "nucdata/collision/csfile.h"
#include "nucdata/compound.h"
#include "nucdata/proj.h"
#include "nucdata/reglage.h"
#include "nucdata/targetmaterial.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "programfiles.h"
#include "reactions/usercs/reducedcrosssections.h"
#include "scripteduser.h"

// What the buttons of the dialogs of fission and secondary reactions calculate for a uranium beam.

namespace {

template <class Work> void Uranium(benchmark::State& state, int targetZ, Work work)
{
    static Compound target;
    SetDirectories(Paths(), ProgramFolder(), "/nowhere/");
    target = Compound(targetZ, 1000, ThicknessUnit::MgCm2);
    ConnectTargetMaterial(+[]() -> const Compound& { return target; });
    Projectile() = Cproj(92, 146, 92, 700, 1, IntensityUnit::pnA);
    SettingFragment() = Creglage(50, 82);
    for (auto _ : state) benchmark::DoNotOptimize(work());
}

RunMonitorThatNeverStops monitor;
constexpr auto Weights = FissionNormalization::Electromagnetic;

#define URANIUM(name, targetZ, ...) \
    BENCHMARK_CAPTURE(Uranium, name, targetZ, [] { return __VA_ARGS__; })->Unit(benchmark::kMillisecond)

URANIUM(EstimateRegions, 4, RunAbrasionFission(AbrasionFissionRegions()));
URANIUM(ExcitationPlot, 82, PlotEMExcitation(monitor));
URANIUM(PlotByBeamEnergy, 82, PlotEMCrossSections(monitor));
URANIUM(SummaryPlot, 82, PlotFissionFragmentCS(FragmentPlotMode::Summary, Weights, monitor));
URANIUM(PartialPlot, 82, PlotFissionFragmentCS(FragmentPlotMode::Partial, Weights, monitor));
URANIUM(FunctionsOfIsotopes, 82, PlotFissionExcitationFunctions(0, 0, Weights, monitor));
URANIUM(FunctionsOfStages, 82, PlotFissionExcitationFunctions(1, 0, Weights, monitor));
URANIUM(SecondaryDownToHydrogen, 4, CalcSecondaryReactionsDownToHydrogen(nullptr));

void LoadFullList(benchmark::State& state)
{
    std::string text;
    for (int i = 0; i < CSfile::MaxEntries; ++i) AppendFormat(text, "%d %d 1.234e-05 1e-06 R0\n", 1 + i % 100, i / 100);
    for (auto _ : state) benchmark::DoNotOptimize(CSfile().ReadText(text));
}
BENCHMARK(LoadFullList)->Unit(benchmark::kMillisecond);

}    // namespace
