// Ellipses of a thousand nuclei, the preparation of their cloud, and its events.

#include "beamline/optics/lineoptics.h"
#include "experiment/document.h"
#include "experiment/experimentstate.h"
#include "platform/paths.h"
#include "programfiles.h"
#include "scripteduser.h"
#include "studies/identification/cloud.h"
#include "transport/area.h"
#include "transport/registry.h"

#include <benchmark/benchmark.h>

static RunMonitorThatNeverStops monitor;

// The nuclei that arrive in the example, as often as it takes.
static std::vector<Ccalc> ThousandNuclei()
{
    SetDirectories(Paths(), ProgramFolder(), "/tmp/kova-bench/");
    CreateDefaultSetup();
    ScriptedUser user;
    ReadDocumentFile(user, *OpenDocument(SourceFolder() + "examples/ca48_identification.kpp"), FilePart::Document);
    RecalculateOptics();
    CalcArea({20, 28}, {2, 2}, monitor);
    std::vector<Ccalc> nuclei;
    for (size_t i = 0; i < 1000; ++i) nuclei.push_back(CalculatedNuclei().nuclei[i % CalculatedNuclei().nuclei.size()]);
    return nuclei;
}

static IdentificationPlot MakeZAgainstAoverQ(const std::vector<Ccalc>& nuclei)
{
    return *TGraph2(DetectorTable::FromOptions(12), nuclei, monitor);
}

static void Ellipses(benchmark::State& state)
{
    const std::vector<Ccalc> nuclei = ThousandNuclei();
    for (auto _ : state) benchmark::DoNotOptimize(MakeZAgainstAoverQ(nuclei));
}
BENCHMARK(Ellipses)->Unit(benchmark::kMillisecond);

// What is measured directly, here energy loss and position, needs the whole transmission of every nucleus.
static void MeasuredEllipses(benchmark::State& state)
{
    const std::vector<Ccalc> nuclei = ThousandNuclei();
    for (auto _ : state) benchmark::DoNotOptimize(TGraph2(DetectorTable::FromOptions(4), nuclei, monitor));
}
BENCHMARK(MeasuredEllipses)->Unit(benchmark::kMillisecond);

static void CloudPrepared(benchmark::State& state)
{
    const IdentificationPlot made = MakeZAgainstAoverQ(ThousandNuclei());
    for (auto _ : state) {
        TMyPlot pane = made.plot.panes[0];
        benchmark::DoNotOptimize(IdentificationCloud::Prepare(made.contents, pane, monitor));
    }
}
BENCHMARK(CloudPrepared)->Unit(benchmark::kMillisecond);

static void CloudDrawn(benchmark::State& state)
{
    IdentificationPlot made = MakeZAgainstAoverQ(ThousandNuclei());
    TMyPlot& pane = made.plot.panes[0];
    const auto cloud = IdentificationCloud::Prepare(made.contents, pane, monitor);
    CountGrid grid(CountGrid::Holds::Events, 450, pane.axes.x.GetHome(), 450, pane.axes.y.GetHome());
    for (auto _ : state) cloud->Run(1000000, grid);
    state.SetItemsProcessed(1000000 * state.iterations());
}
BENCHMARK(CloudDrawn)->Unit(benchmark::kMillisecond);
