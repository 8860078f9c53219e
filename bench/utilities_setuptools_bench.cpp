// The long calculations of the set-up utilities.

#include "beamline/blocks/block_wedge.h"
#include "beamline/optics/lineoptics.h"
#include "experiment/document.h"
#include "experiment/experimentstate.h"
#include "experiment/toolfiles/twinsolfile.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "programfiles.h"
#include "scripteduser.h"
#include "utilities/foil/foilfile.h"
#include "utilities/foil/foilpulses.h"
#include "utilities/rangeoptimiser/rangescan.h"
#include "utilities/raytrace/traces.h"
#include "utilities/twinsol/twinsolscan.h"

#include <benchmark/benchmark.h>

#include <filesystem>

static RunMonitorThatNeverStops monitor;

static void StartExperiment()
{
    SetDirectories(Paths(), ProgramFolder(), "/tmp/kova-bench/");
    CreateDefaultSetup();
}

static void FoilMillionSteps(benchmark::State& state)
{
    StartExperiment();
    FoilSetup setup;
    ReadFoilFile(ProgramFolder() + "files/u238_carbon.foil", setup);
    setup.settings.PlotMode = 3;
    const FoilResults results = *EvaluateFoil(setup);
    for (auto _ : state) benchmark::DoNotOptimize(SimulateFoil(setup, results, monitor));
}
BENCHMARK(FoilMillionSteps)->Unit(benchmark::kMillisecond);

static void TwinsolFieldScan(benchmark::State& state)
{
    StartExperiment();
    for (auto _ : state) benchmark::DoNotOptimize(ScanParameter(TwinsolSettings().system, {0, 12, 7}, monitor));
}
BENCHMARK(TwinsolFieldScan)->Unit(benchmark::kMillisecond);

static void RangeScan2D(benchmark::State& state)
{
    StartExperiment();
    ScriptedUser user;
    ReadDocumentFile(user, *OpenDocument(SourceFolder() + "examples/gas_cell.kpp"), FilePart::Document);
    RecalculateOptics();
    const GasCellLine line{static_cast<BLOCK_Compound*>(FindBlockByLabel("M1")),
                           static_cast<BLOCK_Compound*>(FindBlockByLabel("M2")),
                           static_cast<BLOCK_Wedge*>(FindBlockByLabel("W1"))};
    for (auto _ : state) benchmark::DoNotOptimize(Scan2D(line, {}, monitor));
}
BENCHMARK(RangeScan2D)->Unit(benchmark::kMillisecond);

// Read; with the argument 1 also the smoothed curves of all rays.
static void TraceOfAMillionLines(benchmark::State& state)
{
    const std::string path = TemporaryNameOf(std::filesystem::temp_directory_path() / "kova-bench.motrace");
    std::string text;
    for (int i = 0; i < 1000000; ++i)
        AppendFormat(text,
                     "%d %.2f 1.25 3.50 0.1234 0.01234 -0.4321 0.04321 3.50 1.23456 0.10345 12.345 -5.432 1.23789\n",
                     i / 1000, 0.5 * (i % 1000));
    WriteWholeFile(path, text);
    for (auto _ : state) {
        MoterTrace trace;
        trace.ReadTraceFile(path);
        if (state.range(0) == 0) continue;
        for (MOTER_TraceRay& ray : trace.rays) ray.BuildCurves(true, 1);
    }
    std::filesystem::remove(path);
}
BENCHMARK(TraceOfAMillionLines)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
