// A noisy spectrum of 1024 x 1024 channels, every one of them a line of text, read and searched.

#include "gaussianspectra.h"
#include "spectra/files/formats.h"
#include "spectra/search/peaksearch.h"

#include <benchmark/benchmark.h>

static void ReadAndSearch(benchmark::State& state)
{
    std::vector<KnownPeak> peaks;
    for (int i = 0; i < 16; ++i) peaks.push_back({500, 130. + 250 * (i % 4), 10, 130. + 250 * (i / 4), 10});
    const SpectrumAxis axis = SpectrumAxis::OfCentres(1024, 0, 1023);
    const std::string text = WriteZarlAscii(WithNoise(WithPeaks({axis, axis}, peaks), 5));
    for (auto _ : state) {
        const Spectrum spectrum = *ParseSpectrum({2, "noise.spa"}, text).spectrum;
        state.counters["linePeaks"] = RunPeakSearch(spectrum, {})->linePeaks.size();
    }
}
BENCHMARK(ReadAndSearch)->Unit(benchmark::kMillisecond);
