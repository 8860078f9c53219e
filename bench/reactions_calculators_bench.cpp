#include <benchmark/benchmark.h>

#include "platform/options.h"
#include "platform/paths.h"
#include "programfiles.h"
#include "reactions/kinematics/fragmentpair.h"
#include "reactions/kinematics/monitor.h"
#include "reactions/montecarlofissionplot.h"
#include "reactions/residues/residuerun.h"
#include "scripteduser.h"

namespace {

void FindTables() { SetDirectories(Paths(), ProgramFolder(), "/nowhere/"); }

// 12C on carbon; with 1 as identical nuclei.
void MonitorTables(benchmark::State& state)
{
    FindTables();
    MonitorInput input;
    input.target = Compound(6);
    input.partners = {{{{6, 6}, {6, 6}, {6, 6}, {6, 6}}}, {}, ReactionKind::Scattering};
    input.ionEnergy_MeVu = 5;
    input.mott = state.range(0);
    for (auto _ : state) benchmark::DoNotOptimize(MonitorTable(input).monitors[0].rate_pps);
}
BENCHMARK(MonitorTables)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

// The argument is the integrator.
void TimeResidues(benchmark::State& state, Radiation& full, const ImplantList& list, double irradiation, double decay)
{
    Options().model = static_cast<int>(state.range(0));
    Options().IrrTime = irradiation;
    Options().DecayTime = decay;
    ScriptedUser user;
    for (auto _ : state)
        state.counters["nuclides"] = CalcResidues(user, full, {ImplantMode::ListFile, list}).value().network.GetCount();
}

void UraniumChain(benchmark::State& state)
{
    FindTables();
    Radiation full;
    TimeResidues(state, full, {{92, 146, 1e10}}, 3e16, 3e17);
}
BENCHMARK(UraniumChain)->DenseRange(0, 2)->Unit(benchmark::kMillisecond);

// 500 fragments around the charge density of uranium, a day and then a year.
void FissionResidues(benchmark::State& state)
{
    FindTables();
    Radiation full;
    ImplantList list;
    for (int A = 75; A < 160; ++A)
        for (int dZ = -2; dZ <= 3 && list.size() < 500; ++dZ)
            list.push_back({A * 92 / 236 + dZ, A - A * 92 / 236 - dZ, 1e4});
    TimeResidues(state, full, list, 86400, 3.156e7);
}
BENCHMARK(FissionResidues)->DenseRange(0, 2)->Unit(benchmark::kSecond);

ReactionCinematique MakeFission()
{
    FindTables();
    ReactionCinematique reaction(500, {92, 144}, 20, Celement(4, 5), 0, {54, 86}, 0, {38, 58}, 0, true);
    ExciteFragments(reaction, GetSystematicExcitation(reaction));
    return reaction;
}

// Of the excited fragment, and with 1 of the final one.
void FragmentEvents(benchmark::State& state)
{
    MonteCarloFissionPlot events(MakeFission(), {.fragmentChoice = int(state.range(0)), .status = 1,
                                                 .emissionEnergy_MeVu = 1, .emissionAngle_mrad = 1}, 500);
    double x, y;
    for (auto _ : state) benchmark::DoNotOptimize(events.FillAngularPlot(x, y));
    state.SetItemsProcessed(state.iterations());
}
BENCHMARK(FragmentEvents)->Arg(0)->Arg(1);

void TkeOfAllSplits(benchmark::State& state)
{
    const ReactionCinematique reaction = MakeFission();
    RunMonitorThatNeverStops monitor;
    for (auto _ : state) benchmark::DoNotOptimize(MakeFissionTkePlot(reaction, monitor));
}
BENCHMARK(TkeOfAllSplits)->Unit(benchmark::kMillisecond);

}    // namespace
