/*
 * Measures loading and saving of a large document. LargeDocument builds the shared experiment
 * state and writes it to a temporary file, which the caller has to remove. Loading reads that file
 * back, while saving only makes the text from the state, without writing it to disk.
 */
#include "beamline/block.h"
#include "beamline/calcblock.h"
#include "experiment/document.h"
#include "experiment/experimentstate.h"
#include "scripteduser.h"
#include "transport/registry.h"

#include <benchmark/benchmark.h>

#include <filesystem>

namespace {

// A line of 50 blocks with 10,000 calculated nuclei.
std::string LargeDocument()
{
    CreateDefaultSetup();
    while (CountBlocks() < 52) CreateBlock(BlockKind::Dipole);
    AssignChargeSections();
    ResultColumns().Rebuild();
    for (int i = 0; i < 10000; ++i) {
        // Z runs from 20 to 69 and N from 20 to 219, so no nuclide comes twice.
        Ccalc nucleus(20 + i / 200, 20 + i % 200);
        // Every third column gets a long fraction, 1 / 0.3 for the very first, the others a plain
        // 1.
        for (int k = 0; k < nucleus.GetColumnCount(); ++k) nucleus.Put(k, k % 3 ? 1 : 1 / (i + 1.1 * k + 0.3));
        nucleus.SetMechanism(0);
        CalculatedNuclei().nuclei.push_back(nucleus);
    }
    const std::string path = (std::filesystem::temp_directory_path() / "kova-bench.kpp").string();
    WriteDocumentFile(path, FilePart::Document);
    return path;
}

void LoadDocument(benchmark::State& state)
{
    const std::string path = LargeDocument();
    ScriptedUser user;
    for (auto _ : state) ReadDocumentFile(user, *OpenDocument(path), FilePart::Document);
    // Indices start at 0, so 10,000 nuclei end at 9999. Nuclei added to those of the round before
    // would fail here too.
    if (CalculatedNuclei().GetLastIndex() != 9999) state.SkipWithError("results are missing");
    std::filesystem::remove(path);
}
BENCHMARK(LoadDocument)->Unit(benchmark::kMillisecond);

void SaveDocument(benchmark::State& state)
{
    const std::string path = LargeDocument();
    for (auto _ : state) benchmark::DoNotOptimize(MakeDocumentText(FilePart::Document));
    std::filesystem::remove(path);
}
BENCHMARK(SaveDocument)->Unit(benchmark::kMillisecond);

}  // namespace
